// Blocks that show something of the person's own that is no part of their planning. They load ahead of their use.
import './clock.ts';
import './countdown.ts';
import './picture.ts';
import './quotes.ts';
