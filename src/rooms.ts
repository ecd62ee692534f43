// Every room that has screens is entered here: importing a file registers what it holds, and from then on menus lead
// there. What the first page does without is better loaded by the screen that opens it.
import '#tasks/task-window.ts';
import '#tasks/habits/habit-window.ts';
import '#tasks/capture/compose-line.ts';
import '#tasks/capture/create-sheet.ts';
import '#tasks/capture/quick-add.ts';
import '#pages/engine/page.ts';
import '#pages/page-tools.ts';
import '#boards/header/page-header.ts';
import '#boards/feeds/feed-box.ts';
import '#boards/strip/item-box.ts';
import '#boards/pages/all-tasks.ts';
import '#notes/editor/rich-editor.ts';
import '#boards/pages/new-list.ts';
import '#boards/spaces/space-switcher.ts';
import '#boards/pages/folder-page.ts';
import '#boards/linked/goal-columns.ts';
import '#boards/linked/linked-strips.ts';
import '#boards/pages/tag-page.ts';
import '#boards/pages/tags-page.ts';
import '#boards/features/board-part-block.ts';
