import './icon-fold.css';
import { hueColor } from '#foundation/hue-colours.ts';
import { buildElement, makeButton, makeDiv } from './element.ts';
import { renderGlyph } from './glyph.ts';
import { buildGlyphPicker, type GlyphPickerOptions, searchInGlyphPicker } from './glyph-picker.ts';
import { settledPart } from './parts.ts';
import { drawNow } from './redraw.ts';

/** The icon and colour to show, and what the picker needs. */
export interface IconFoldOptions extends GlyphPickerOptions {
  label: string;
  title?: string;
  isOpen: boolean;
  onToggle: () => void;
}

/** A button with the icon and colour of something. It opens the picker below. */
export function iconFold({ label, title = '', isOpen, onToggle, ...picker }: IconFoldOptions): HTMLElement {
  const { value, hue } = picker;
  const colour = hue === undefined || hue === null ? undefined : hueColor(hue);
  const mark = value
    ? renderGlyph(value, colour, 18)
    : buildElement('span', {
        class: 'icon-fold-dot',
        style: { background: colour ?? 'var(--ink-faint)' },
      });
  const toggle = () => {
    onToggle();
    if (isOpen) return;
    drawNow();
    searchInGlyphPicker();
  };
  const button = makeButton('mini-btn', toggle, mark, label);
  button.title = title;
  button.ariaExpanded = String(isOpen);
  // The picker marks the chosen icon itself, and the person may be searching in it. So redraws around it leave it
  // alone.
  const icons = () => settledPart('icons', [], () => buildGlyphPicker(picker));
  return makeDiv('icon-fold', button, isOpen && icons());
}
