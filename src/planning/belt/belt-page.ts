import './belt-page.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { daysBetween, todayKey } from '#foundation/dates.ts';
import { computed, track } from '#foundation/signals.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { part, standingDiv } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { glideTo } from '#foundation/ui/reduced-motion.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { StoredBeltPrefs } from '#plan/document/settings-types.ts';
import { layoutBelts } from '#plan/planning/belt/belt-layout.ts';
import {
  type BeltSettings,
  beltBases,
  beltImpactRows,
  beltModes,
  beltSettingsOf,
  shownBeltRows,
} from '#plan/planning/belt/belt-settings.ts';
import { beltSomedayTasks, doneTodayTasks } from '#plan/planning/belt/belt-tasks.ts';
import { keepScrolled } from '#planning/keep-scrolled.ts';
import { openThingsMenu } from '#planning/things-menu.ts';
import { openScreen } from '#shell/openers.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyBeltDrop } from './apply-drop.ts';
import { beltBlockTitle, type DrawnBlock } from './belt-block.ts';
import {
  forgetDetail,
  hoverInDetail,
  isDetailInSight,
  renderBeltDetail,
  selectInDetail,
} from './belt-detail.ts';
import { renderBeltDrawer } from './belt-drawer.ts';
import { renderBeltScene } from './belt-scene.ts';
import { beltRuns, beltState, type DrawerKind, openDrawers } from './belt-state.ts';
import { renderDeadlines } from './deadlines-card.ts';

const seenAfterMs = 1_600;
const mostRunDays = 30;

/**
 * The settings of the belt without the day on which it was last seen. Nothing is drawn from that day, so a change to it
 * must not cause a redraw.
 */
function chosenSettings(store: PlanStore): BeltSettings {
  return computed(() => ({ ...beltSettingsOf(store.data), seen: undefined }));
}

function changeSettings(store: PlanStore, changes: StoredBeltPrefs): void {
  store.updateSettings({ priorityBelt: { ...store.data.settings.priorityBelt, ...changes } });
}

/** Lets the belt run forward by the days since the person last looked at it. This happens once a day. */
function runSinceSeen(store: PlanStore, today: DayKey): void {
  if (beltState.drawnOn === today) return;
  beltState.drawnOn = today;
  const { seen } = beltSettingsOf(store.data);
  const days = seen ? Math.min(mostRunDays, Math.max(0, daysBetween(seen, today))) : 0;
  beltState.runDays = days || undefined;
  if (seen !== today) setTimeout(() => changeSettings(store, { seen: today }), seenAfterMs);
}

function labelled(label: string, control: HTMLElement): HTMLElement {
  return makeDiv('pb-ctl-g', makeSpan('pb-ctl-l', label), control);
}

function renderHead(store: PlanStore, run: () => void): HTMLElement {
  const { basis, mode, hide } = chosenSettings(store);
  const choose = (changes: StoredBeltPrefs) => changeSettings(store, changes);
  const chips = beltImpactRows.map(({ id, label }) => {
    const isOn = !hide.includes(id);
    return buildElement(
      'button',
      {
        class: isOn ? 'pb-chip on' : 'pb-chip',
        type: 'button',
        'aria-pressed': String(isOn),
        onClick: () => choose({ hide: isOn ? [...hide, id] : hide.filter((other) => other !== id) }),
      },
      label,
    );
  });
  const replay = makeButton('icon-btn pb-replay', run, '▶');
  replay.ariaLabel = replay.title = 'Run the belt';
  const controls = makeDiv(
    'pb-ctl',
    labelled(
      'Date',
      buildSegments('Date', beltBases, basis, (id) => choose({ basis: id })),
    ),
    labelled(
      'Impact',
      buildElement('div', { class: 'pb-chips', role: 'group', 'aria-label': 'Impact rows shown' }, chips),
    ),
    labelled(
      'Belts',
      makeDiv(
        'pb-chips',
        buildSegments('Belts', beltModes, mode, (id) => choose({ mode: id })),
        // In the same group, so that it never stands alone on a line.
        replay,
      ),
    ),
  );
  keepScrolled('controls', controls);
  return makeDiv('pb-head', buildElement('h1', { class: 'page-title' }, 'Priority Belt'), controls);
}

function renderStage(store: PlanStore, today: DayKey, select: (id: string) => void): HTMLElement {
  const plan = store.data;
  const settings = chosenSettings(store);
  track(beltRuns);
  const belts = layoutBelts(plan, settings, today);
  const { stage: before, runDays } = beltState;
  beltState.stage = undefined;
  // The hovered block may be gone after the redraw, and then no event says that the pointer has left it.
  hoverInDetail([]);
  if (!belts.length) {
    const isAllOff = shownBeltRows(settings).length === 0;
    return standingDiv('pb-stage', [
      emptyText(isAllOff ? 'Every impact row is switched off.' : 'Nothing open to put on the belt.'),
    ]);
  }
  const look = { basis: settings.basis, today };
  const openTask = (id: string) => openScreen('openTaskWindow', store, id);
  const open = ({ item, control, key }: DrawnBlock) => {
    if (item.tasks.length > 1) openThingsMenu(control, beltBlockTitle(item), item.tasks, openTask);
    else openTask(key);
  };
  const stage = renderBeltScene(
    {
      ...{ plan, belts, settings, today, before, runDays },
      crated: { someday: beltSomedayTasks(plan), done: doneTodayTasks(plan, today) },
      isUpright: isPhoneWidth(),
    },
    {
      hover: (block) => hoverInDetail(block?.item.tasks ?? []),
      press: (block) => (block.item.tasks.length > 1 ? open(block) : select(block.key)),
      open,
      drop: (block, drop) => applyBeltDrop(store, block.item.tasks, drop, look),
      toggle: (kind) => {
        openDrawers[kind].value = !openDrawers[kind].value;
        drawNow();
        glideTo(document.querySelector(`.pb-drawer.is-${kind}`), 'nearest');
      },
    },
  );
  beltState.runDays = undefined;
  beltState.stage = stage;
  stage.markSelected(beltState.selectedId);
  const place = standingDiv('pb-stage', [stage.element]);
  place.classList.toggle('is-many', belts.length > 1);
  return place;
}

/** The Priority Belt. It shows all open tasks, which come nearer as their dates do. */
export function renderPriorityBelt({ store }: Pick<PageContext, 'store'>): HTMLElement {
  const today = todayKey();
  runSinceSeen(store, today);
  const isPhone = isPhoneWidth();
  // Where the detail card has no room beside the belt, a press opens the task's window instead.
  const select = (id: string) => {
    if (isPhone || !isDetailInSight()) openScreen('openTaskWindow', store, id);
    else selectInDetail(id);
  };
  const run = () => {
    beltState.runDays ??= 1;
    beltRuns.note();
  };
  const drawer = (kind: DrawerKind) =>
    part(kind, () => {
      if (!openDrawers[kind].value) return undefined;
      const tasks = kind === 'someday' ? beltSomedayTasks(store.data) : doneTodayTasks(store.data, today);
      const look = { basis: chosenSettings(store).basis, today };
      return renderBeltDrawer(kind, store, tasks, look, select);
    });
  return makeDiv(
    'view pb-view',
    part('head', () => renderHead(store, run)),
    makeDiv(
      'pb-body',
      makeDiv(
        'pb-main',
        part('stage', () => renderStage(store, today, select)),
        makeDiv('pb-drawers', drawer('someday'), drawer('done')),
      ),
      makeDiv(
        'pb-side',
        part('deadlines', () => renderDeadlines(store, today, select)),
        !isPhone && part('detail', () => renderBeltDetail(store, chosenSettings(store).basis)),
      ),
    ),
  );
}

onLeavePage(() => {
  beltState.stage = undefined;
  forgetDetail();
});
