import './connection-row.css';
import { buildElement, type Child, makeDiv, makeSpan } from './element.ts';

/** An outside service or calendar that the plan is connected to, or can be. */
export interface ConnectionRow {
  readonly name: string;
  /** The state of the connection, shown as a dot before its name. */
  readonly state?: 'ok' | 'error' | 'off';
  /** A short text below the name. */
  readonly hint?: string | undefined;
  /** The address that the hint describes. The hint then stays on one line, and the address is its tooltip. */
  readonly address?: string | undefined;
  readonly actions: Child;
}

/** A row for a connection, with its actions. */
export function connectionRow({ name, state, hint, address, actions }: ConnectionRow): HTMLElement {
  const isError = state === 'error';
  const hintClass = ['conn-hint', isError ? 'is-error' : address && 'is-address'].filter(Boolean).join(' ');
  return buildElement(
    'div',
    { class: 'conn-row wrap-row', role: 'group', 'aria-label': name },
    state && makeSpan(`conn-dot is-${state}`),
    makeDiv(
      'conn-words',
      makeDiv('conn-name', name),
      hint && buildElement('div', { class: hintClass, title: address }, hint),
    ),
    actions ? makeDiv('conn-actions', actions) : null,
  );
}
