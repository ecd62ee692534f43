import './side-window.css';
import { Signal, SignalMap } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan, setChildren } from './element.ts';
import { effect } from './parts.ts';
import { openWindow, removeWindows } from './windows.ts';

/** A pane of a side window. It is only shown if it has content. */
export interface SidePane {
  id: string;
  label: string;
  body: readonly (HTMLElement | false | null | undefined)[];
  /** Whether it contains destructive actions. Such a pane is the last one and is marked. */
  danger?: boolean;
  /** If given, pressing the pane's tab closes the window and calls this. */
  go?: () => void;
}

/** The content of a side window. */
export interface SideWindowLayout {
  name: string;
  /** A short word above the title, such as "Calendar". */
  kind?: string;
  glyph?: HTMLElement | SVGElement | null | undefined;
  /** Whether the window is about an item itself, not about its settings. */
  item?: boolean;
  /** Shown beside the panes, with the heading "Live preview". */
  preview?: HTMLElement | null | undefined;
  previewWidth?: number;
  panes: readonly SidePane[];
}

export interface SideWindowOptions {
  key: string;
  pane?: string | undefined;
  /** Returns the current content, or undefined if the subject of the window is gone. The window then closes. */
  draw: (close: () => void) => SideWindowLayout | null | undefined;
}

/** The key of the open side window. There is never more than one. */
const openKey = new Signal<string | undefined>(undefined);
const kind = 'side-window';

/** The pane that was last shown in each window, by the window's key. */
export const sidePaneMemory = new SignalMap<string, string>();

/** Whether a side window is open. With a key, whether it is that one. */
export function isSideWindowOpen(key?: string): boolean {
  return openKey.value !== undefined && (key === undefined || openKey.value === key);
}

/** Removes the open side window at once, without returning the focus. */
export function closeSideWindow(): void {
  removeWindows((open) => open.kind === kind);
}

function blurFocused(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/** Opens a side window. If one with the same key is open, it stays, and any other one is closed. */
export function openSideWindow({ key, pane, draw }: SideWindowOptions): void {
  if (isSideWindowOpen(key)) return;
  if (pane) sidePaneMemory.set(key, pane);
  const box = buildElement('div', { role: 'dialog', 'aria-modal': 'true', tabIndex: -1 });
  const backdrop = makeDiv('sw-scrim', box);
  const opened = openWindow({
    box,
    backdrop,
    kind,
    staysOnEscapeInField: true,
    onClosing: () => {
      openKey.value = undefined;
      document.body.classList.remove('sw-open');
      // This saves the field that is being edited.
      if (box.contains(document.activeElement)) blurFocused();
    },
  });
  openKey.value = key;
  document.body.classList.add('sw-open');
  effect(box, () => {
    if (!opened.isOpen) return;
    const layout = draw(opened.close);
    if (layout) renderSideWindow(box, key, layout, opened.close);
    else opened.close();
  });
  requestAnimationFrame(() => backdrop.classList.add('in'));
}

/** Draws the content of a side window. */
export function renderSideWindow(
  box: HTMLElement,
  key: string,
  layout: SideWindowLayout,
  close: () => void,
): void {
  const { name, kind, glyph, item, preview, previewWidth } = layout;
  const filled = layout.panes.filter((pane) => pane.body.some(Boolean));
  const panes = [...filled.filter((pane) => !pane.danger), ...filled.filter((pane) => pane.danger)];
  const current = panes.find((pane) => pane.id === sidePaneMemory.get(key)) ?? panes[0];
  const title = item ? name : `${name} Settings`;

  const scrolledTo = box.querySelector('.sw-body')?.scrollTop ?? 0;
  const tabsScrolledTo = box.querySelector('.sw-tabs')?.scrollLeft ?? 0;

  const choose = (pane: SidePane) => {
    if (pane.go) {
      close();
      pane.go();
      return;
    }
    if (pane !== current) box.querySelector('.sw-body')?.scrollTo(0, 0);
    sidePaneMemory.set(key, pane.id);
  };
  const tabList = (className: string) =>
    buildElement(
      'nav',
      { class: className, 'aria-label': 'Sections' },
      panes.map((pane) =>
        buildElement(
          'button',
          {
            class: ['sw-tab', pane === current && 'on', pane.danger && 'is-danger'].filter(Boolean).join(' '),
            type: 'button',
            'aria-current': pane === current && 'true',
            onClick: () => choose(pane),
          },
          pane.label,
        ),
      ),
    );

  const tabs = panes.length > 1 && tabList('sw-tabs');
  const side = panes.length > 1 && !preview && tabList('sw-side');
  const rows = current && makeDiv(`sw-rows${current.danger ? ' is-danger' : ''}`, current.body);
  const body = makeDiv(
    'sw-body',
    panes.length > 1 && !preview && current && buildElement('h3', { class: 'sw-pane-name' }, current.label),
    rows,
  );
  const done = makeButton(
    'mini-btn sw-done',
    () => {
      blurFocused();
      close();
    },
    'Close',
  );
  // The edited field keeps the focus until the click, which saves it.
  done.addEventListener('mousedown', (event) => event.preventDefault());

  box.className = ['sw', preview && 'has-preview', panes.length > 1 && 'has-panes'].filter(Boolean).join(' ');
  box.ariaLabel = title;
  setChildren(
    box,
    preview &&
      buildElement(
        'section',
        {
          class: 'sw-preview',
          style: { '--preview-width': previewWidth && `${Math.round(previewWidth)}px` },
        },
        buildElement('h3', { class: 'sw-preview-name' }, 'Live preview'),
        makeDiv('sw-preview-box', preview),
      ),
    makeDiv(
      'sw-main',
      buildElement(
        'header',
        { class: 'sw-head' },
        makeDiv(
          'sw-titles',
          kind && makeSpan('sw-kind', kind),
          buildElement('h2', null, glyph, makeSpan('sw-name', title)),
        ),
        buildElement(
          'button',
          { class: 'icon-btn sw-x', type: 'button', title: 'Close', 'aria-label': 'Close', onClick: close },
          '×',
        ),
      ),
      tabs,
      side,
      body,
      buildElement('footer', { class: 'sw-foot' }, done),
    ),
  );

  body.scrollTop = scrolledTo;
  if (!tabs) return;
  tabs.scrollLeft = tabsScrolledTo;
  requestAnimationFrame(() => {
    const tab = tabs.querySelector<HTMLElement>('.on');
    if (!tab) return;
    const from = tab.offsetLeft - 16;
    const isCut =
      from < tabs.scrollLeft || tab.offsetLeft + tab.offsetWidth > tabs.scrollLeft + tabs.clientWidth;
    if (isCut) tabs.scrollLeft = from;
  });
}

/** A row of a side window or sheet: a label, and the control for it. */
export function settingsRow(
  label: string,
  control: Child,
  options: { blurb?: string | undefined; wide?: boolean | undefined } = {},
): HTMLDivElement {
  return makeDiv(
    options.wide ? 'sw-row is-wide' : 'sw-row',
    buildElement('div', { class: 'sw-row-name', title: options.blurb }, label),
    control !== null && control !== undefined && control !== false && makeDiv('sw-row-control', control),
  );
}
