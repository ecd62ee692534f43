import { renderArrangeEditor } from '#pages/arrange/arrange-editor.ts';
import { openRowSettings } from '#pages/arrange/row-settings.ts';
import { registerPageTools } from '#pages/page-state.ts';
import { renderPaletteButton } from '#pages/palette.ts';
import { openBlockSettings } from '#pages/settings/block-settings.ts';

// What a page of blocks is arranged and set up with, there from the start.
registerPageTools({ renderArrangeEditor, openRowSettings, renderPaletteButton, openBlockSettings });
