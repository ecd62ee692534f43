import './connect-sheet.css';
import type { AccountSync } from '#cloud/engines.ts';
import { safeLink } from '#foundation/safe-link.ts';
import { apiUrl, hasServerPart } from '#foundation/server-address.ts';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { type AiAppLevel, aiAppLevelNames } from '#plan/assistant/ai-app-access.ts';
import { type AskingApp, readConnectAsk, returnAddress } from '#plan/assistant/connect-request.ts';
import { clearPendingConnect, pendingConnectAsk } from '#shell/start/connect-ask.ts';
import { connectedAiApps } from './ai-app-lists.ts';

const sheetKind = 'ai-ask-back';
const tryAgain = 'Couldn’t connect right now. Try again in a minute.';

/** The levels that an AI app can get at first, each with an explanation. */
const offers: readonly { level: Exclude<AiAppLevel, 'none'>; about: (name: string) => string }[] = [
  {
    level: 'read',
    about: (name) =>
      `${name} can look at your tasks, habits, notes, goals and pillars. It can’t add or edit anything.`,
  },
  {
    level: 'create',
    about: (name) =>
      `${name} can also add new tasks, notes, goals and habits. It can’t edit what’s already there.`,
  },
  {
    level: 'write',
    about: (name) =>
      `${name} can also edit and reschedule tasks, mark them done, log habits, update goals and add to notes. ` +
      'It can cross out words in a note but never erase them. You can undo any change in Settings.',
  },
];

/**
 * Sends the person's answer to the server. Resolves to the address to which the person returns. Throws `Refused` with a
 * message for the person.
 */
async function sendAnswer(sync: AccountSync, ask: string, allow: boolean, level: AiAppLevel): Promise<URL> {
  const token = await sync.accessToken();
  const response = await fetch(apiUrl('/api/oauth/approve'), {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify({ ask, allow, level, write: level === 'write' }),
  });
  const answer = await response.json();
  const redirect = response.ok ? returnAddress(answer.redirect) : undefined;
  if (redirect) return redirect;
  throw new Refused(typeof answer.error === 'string' && answer.error ? answer.error : tryAgain);
}

/** A refusal by the server. Its message is shown to the person. */
class Refused extends Error {}

/** Returns to the AI app, which may be a web page or another program. */
function goBackTo(address: URL, close: () => void): void {
  // Closing a sheet steps back in the browser's history, which would cancel the move to the other page. So the sheet
  // stays open. It closes when the person comes back to this page, or after another program has opened.
  addEventListener('pageshow', close, { once: true });
  if (!safeLink(address.href)) setTimeout(close, 1_000);
  location.assign(address);
}

const readingMs = 1_000;

/**
 * Makes a button work only after the person has had a moment to read the sheet. Another page could open this one while
 * the person is pressing keys or clicking, and could do so again by giving this window the focus.
 */
function pressedOnceSeen(button: HTMLButtonElement, press: () => void): void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const wait = () => {
    // The `disabled` property would remove the focus from the button.
    button.ariaDisabled = 'true';
    clearTimeout(waiting);
    waiting = setTimeout(() => {
      button.ariaDisabled = null;
    }, readingMs);
  };
  const onReturn = () => {
    if (button.isConnected) wait();
    else removeEventListener('focus', onReturn);
  };
  button.addEventListener('click', () => {
    if (!button.ariaDisabled) press();
  });
  addEventListener('focus', onReturn);
  wait();
}

function levelChoice({ name }: AskingApp, pick: (level: AiAppLevel) => void): HTMLElement {
  return buildElement(
    'div',
    { class: 'ai-ask-levels', role: 'radiogroup', 'aria-label': `What ${name} can do` },
    offers.map(({ level, about }, at) =>
      buildElement(
        'label',
        { class: 'ai-ask-level' },
        buildElement('input', {
          type: 'radio',
          name: 'ai-ask-level',
          checked: at === 0,
          onChange: () => pick(level),
        }),
        makeDiv('', buildElement('strong', null, aiAppLevelNames.get(level)), makeDiv('', about(name))),
      ),
    ),
  );
}

/** Opens the sheet that asks whether an AI app may be connected, if there is a request and no such sheet yet. */
export function openConnectSheet(sync: AccountSync | undefined): void {
  const ask = pendingConnectAsk();
  if (!ask || !sync?.configured || !hasServerPart('oauth') || document.querySelector(`.${sheetKind}`)) return;
  const app = readConnectAsk(ask);
  if (!app) {
    clearPendingConnect();
    return;
  }
  const { name, host } = app;
  let level: AiAppLevel = 'read';
  let isSending = false;

  const answer = async (allow: boolean) => {
    const hold = (held: boolean) => {
      isSending = held;
      cancel.disabled = held;
      connect.disabled = held;
    };
    hold(true);
    setChildren(problem);
    try {
      const address = await sendAnswer(sync, ask, allow, level);
      clearPendingConnect();
      connectedAiApps.forget();
      isSending = false;
      goBackTo(address, close);
    } catch (failure) {
      setChildren(problem, failure instanceof Refused ? failure.message : tryAgain);
      hold(false);
    }
  };
  const cancel = makeButton('mini-btn', () => void answer(false), 'Cancel');
  const connect = buildElement('button', { type: 'button', class: 'mini-btn is-main' }, `Connect ${name}`);
  pressedOnceSeen(connect, () => void answer(true));
  const problem = buildElement('p', { class: 'ai-ask-problem', role: 'alert' });
  const fine = (text: string) => buildElement('p', { class: 'ai-ask-fine' }, text);
  const close = openSheet({
    kind: sheetKind,
    head: buildElement('h2', null, `Let ${name} use your Orvane?`),
    body: [
      levelChoice(app, (picked) => {
        level = picked;
      }),
      fine(`${name} can never delete anything, and never sees your private items or Google Calendar events.`),
      fine(
        'Custom settings, a level for each area, are in Global Settings › Connections › AI apps. You can change this there anytime.',
      ),
      fine(`Signed in as ${sync.email || sync.storedEmail || ''} · sends you back to ${host}`),
      problem,
      makeDiv('key-sheet-foot', cancel, connect),
    ],
    focus: connect,
    isHeld: () => isSending,
    staysOpen: true,
    onClose: clearPendingConnect,
  });
}
