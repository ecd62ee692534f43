import './connection-row.css';
import { buildElement, type Child, makeDiv, makeSpan } from './element.ts';

/** Something outside that the plan is connected with, or could be. */
export interface ConnectionRow {
  readonly name: string;
  /** How it does, as a dot before its name. */
  readonly state?: 'ok' | 'error' | 'off';
  /** A few words under its name. */
  readonly hint?: string | undefined;
  /** What the hint stands for, an address: it takes one line, and is told whole as a tip. */
  readonly address?: string | undefined;
  readonly actions: Child;
}

/** A row that tells of a connection, with what can be done about it. */
export function connectionRow({ name, state, hint, address, actions }: ConnectionRow): HTMLElement {
  const isError = state === 'error';
  const hintClass = ['conn-hint', isError ? 'is-error' : address && 'is-address'].filter(Boolean).join(' ');
  return buildElement(
    'div',
    { class: 'conn-row', role: 'group', 'aria-label': name },
    state && makeSpan(`conn-dot is-${state}`),
    makeDiv(
      'conn-words',
      makeDiv('conn-name', name),
      hint && buildElement('div', { class: hintClass, title: address }, hint),
    ),
    actions ? makeDiv('conn-actions', actions) : null,
  );
}
