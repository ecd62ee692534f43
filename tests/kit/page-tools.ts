import { renderPaletteButton } from '#pages/add-block.ts';
import { renderArrangeEditor } from '#pages/arrange/arrange-editor.ts';
import { renderArrangeTopControls } from '#pages/arrange/arrange-mode.ts';
import { openRowSettings } from '#pages/arrange/row-settings.ts';
import { registerPageTools } from '#pages/page-state.ts';
import { openBlockSettings } from '#pages/settings/block-settings.ts';

// Registers at once the tools for arranging pages of blocks, which otherwise load later.
registerPageTools({
  renderArrangeEditor,
  renderArrangeTopControls,
  openRowSettings,
  renderPaletteButton,
  openBlockSettings,
});
