// Every kind of block is entered here: importing its file registers it, and from then on pages draw it.
import './blocks/tabs.ts';
import './blocks/text.ts';
