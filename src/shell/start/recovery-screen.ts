import './recovery-screen.css';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { defaultThemeId } from '#plan/settings/themes.ts';
import { applyTheme } from '#shell/themes.ts';
import type { PlanRepository } from '#store/repository.ts';

/** The element for a page that replaces the application. */
function emptyPage(): HTMLElement | null {
  applyTheme(defaultThemeId);
  // Marks the page as a gate, so that earlier redraws don't change it.
  document.documentElement.classList.add('is-gated');
  return document.getElementById('app');
}

/** Shown instead of the application if a newer version has saved the plan. This version could damage it. */
export function showNewerPlanScreen(): void {
  const app = emptyPage();
  if (!app) return;
  setChildren(
    app,
    buildElement(
      'main',
      { class: 'recovery' },
      buildElement('h1', null, 'A newer version of Orvane saved this plan.'),
      buildElement('p', null, 'Reload to update — nothing here is lost.'),
      makeDiv(
        'recovery-acts',
        makeButton('mini-btn is-main', () => location.reload(), 'Reload'),
      ),
    ),
  );
}

/**
 * Shown instead of the application if the stored data can't be read as a plan. Nothing is saved until the person has
 * decided what to do.
 */
export function showRecoveryScreen(repo: PlanRepository, reason: string, raw: string | undefined): void {
  const app = emptyPage();
  if (!app) return;
  const copy = makeButton(
    'mini-btn is-main',
    async () => {
      try {
        await navigator.clipboard.writeText(raw ?? '');
        setChildren(copy, 'Copied');
      } catch {
        setChildren(copy, 'Could not copy');
      }
    },
    'Copy it to the clipboard',
  );
  const startFresh = makeButton(
    'mini-btn',
    async () => {
      await repo.quarantine(raw);
      location.reload();
    },
    'Set it aside and start fresh',
  );
  const size = raw ? `${(raw.length / 1024).toFixed(1)} KB` : 'nothing readable';
  const paragraph = (...children: (Node | string)[]) => buildElement('p', null, ...children);
  setChildren(
    app,
    buildElement(
      'main',
      { class: 'recovery' },
      buildElement('p', { class: 'recovery-over' }, 'Orvane did not start'),
      buildElement('h1', null, 'Something is stored here, and it is not readable.'),
      paragraph(
        'Orvane has ',
        buildElement('b', null, 'not'),
        ' touched it. Earlier versions would have replaced it with sample data at this point; this one stops instead, ' +
          'because what is on that shelf might be the only copy of your planning.',
      ),
      buildElement(
        'dl',
        null,
        makeDiv('', buildElement('dt', null, 'What went wrong:'), buildElement('dd', null, reason)),
        makeDiv('', buildElement('dt', null, 'What is there:'), buildElement('dd', null, size)),
      ),
      makeDiv('recovery-acts', copy, startFresh),
      buildElement(
        'p',
        { class: 'recovery-foot' },
        'Copy it first. “Start fresh” keeps the old value under a dated key rather than deleting it, so it can still ' +
          'be recovered by hand — but a copy you are holding is better than one you have to go looking for.',
      ),
    ),
  );
}
