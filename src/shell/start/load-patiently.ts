import './load-patiently.css';
import { outOfReach } from '#cloud/failure-words.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import { loadBuild, newerBuild } from './newer-build.ts';

const firstWaitMs = 1_000;
const longestWaitMs = 15_000;

/** Says that the page could not load all of itself. Not every browser asks again for what it failed to load once. */
function troubleNote(): HTMLElement {
  const again = makeButton('load-again', () => location.reload(), 'Try again');
  return buildElement('p', { class: 'load-trouble', role: 'status' }, outOfReach.text, again);
}

/** Waits for a while, or until there is a network again. */
function waitForLine(ms: number): Promise<unknown> {
  return new Promise((resolve) => {
    addEventListener('online', resolve, { once: true });
    setTimeout(resolve, ms);
  });
}

/**
 * Loads code that nothing goes on without. On a bad line it is asked for again and again, and the person is told; when
 * another build has taken the place of this one on the server, the page begins anew with that.
 */
export async function loadPatiently<Code>(load: () => Promise<Code>): Promise<Code> {
  let note: HTMLElement | undefined;
  for (let wait = firstWaitMs; ; wait = Math.min(2 * wait, longestWaitMs)) {
    try {
      const code = await load();
      note?.remove();
      return code;
    } catch (error) {
      console.warn(error);
      const newer = buildConfig.builtAt && (await newerBuild());
      if (newer) loadBuild(newer);
      note ??= troubleNote();
      document.body.append(note);
      await waitForLine(wait);
    }
  }
}
