// What a page of blocks is arranged and set up with is entered here: importing a file registers it.
import './arrange/arrange-editor.ts';
import './arrange/row-settings.ts';
import './palette.ts';
import './settings/block-settings.ts';
