// Every kind of block is entered here: importing its file registers it, and from then on pages draw it.
import './blocks/assigned.ts';
import './blocks/goals.ts';
import './blocks/grid.ts';
import './blocks/habits.ts';
import './blocks/note-box.ts';
import './blocks/page-header.ts';
import './blocks/pillar.ts';
import './blocks/progress.ts';
import './blocks/quadrant.ts';
import './blocks/recaps.ts';
import './blocks/tabs.ts';
import './blocks/tasks.ts';
import './blocks/text.ts';
import './blocks/whole-page.ts';
import './late-blocks.ts';
import './outside/enter.ts';
import './play/play-blocks.ts';
