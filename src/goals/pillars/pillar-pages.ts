// The pages of pillars are entered here: importing a file registers its page.
import './all-pillars.ts';
import './pillar-page.ts';
