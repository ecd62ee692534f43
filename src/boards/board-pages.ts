// The pages of boards that have an address of their own are entered here: importing a file registers its page.
import './pages/all-tasks.ts';
import './pages/folder-page.ts';
import './pages/new-list.ts';
import './pages/tag-page.ts';
import './pages/tags-page.ts';
