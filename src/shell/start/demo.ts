import './demo.css';
import { keepOwnCalendarIn } from '#cloud/google/own-calendar-store.ts';
import { buildConfig, isNewUserDemo } from '#foundation/build-settings.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { watchSelects } from '#foundation/ui/select-buttons.ts';
import { watchTips } from '#foundation/ui/tooltips.ts';
import { newPlan } from '#plan/upgrade/upgrade.ts';
import { AppShell } from '#shell/app-shell.ts';
import { appElement } from '#shell/gates/gate-page.ts';
import { followThemeHours } from '#shell/preferences.ts';
import { PlanStore } from '#store/plan-store.ts';
import { seedDemoPlan } from './demo-plan.ts';

function demoBar(isPreview: boolean): HTMLElement {
  const name = isPreview ? 'New account preview' : 'Demo';
  const title = buildElement('b', null, name);
  const bar = { class: 'demo-bar', 'aria-label': name };
  if (isPreview) {
    const text = ' What a new account sees. Nothing is saved. Refresh to start over.';
    return buildElement('aside', bar, title, text);
  }
  return buildElement(
    'aside',
    bar,
    title,
    ' Try anything — nothing is saved. Refresh to start over. ',
    buildElement('a', { href: buildConfig.siteUrl }, 'Get Orvane'),
  );
}

/** Reduces the height of the application by the height of the bar, which takes two lines on a phone. */
function leaveRoomFor(bar: HTMLElement): void {
  new ResizeObserver(() => {
    const { height } = bar.getBoundingClientRect();
    document.documentElement.style.setProperty('--app-height', `calc(100dvh - ${height}px)`);
  }).observe(bar);
}

/** Starts the application with a sample plan, or with that of a new account. Nothing is saved. */
export function startDemo(): void {
  const start = isNewUserDemo();
  const store = new PlanStore(newPlan(), { save: async () => {} });
  if (!start) seedDemoPlan(store);
  const app = appElement();
  watchSelects();
  watchTips();
  document.documentElement.classList.add('is-demo');
  const bar = demoBar(start);
  document.body.append(bar);
  leaveRoomFor(bar);
  keepOwnCalendarIn(store);
  const shell = new AppShell(store, app, undefined, undefined, { demo: true, start });
  shell.start();
  followThemeHours(store);
}
