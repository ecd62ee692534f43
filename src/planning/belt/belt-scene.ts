import { plural } from '#foundation/text.ts';
import './belt-scene.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { hueNumber, hueTone } from '#foundation/hue-colours.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarHue } from '#plan/goals/pillar-colours.ts';
import { resolveTaskPillar } from '#plan/goals/pillars.ts';
import {
  beltTickPosition,
  beltTicks,
  dayToBeltPosition,
  undatedTickPosition,
  undatedWords,
} from '#plan/planning/belt/belt-days.ts';
import type { BeltDrop } from '#plan/planning/belt/belt-drops.ts';
import { type Belt, beltBlockLength } from '#plan/planning/belt/belt-layout.ts';
import { type BeltSettings, beltImpactRows, shownBeltRows } from '#plan/planning/belt/belt-settings.ts';
import { type DrawnBlock, drawBlock, titleLines } from './belt-block.ts';
import { bindBlockDrag } from './belt-drag.ts';
import { drawGround, rulerAt } from './belt-ground.ts';
import { bindBlockKeys } from './belt-keys.ts';
import { type BeltPoint, BeltSpace, boundsOf, nameAt } from './belt-space.ts';
import { BeltStage } from './belt-stage.ts';
import type { DrawerKind } from './belt-state.ts';
import { showLabels } from './crowded-labels.ts';

export interface SceneContent {
  readonly plan: PlanDocument;
  readonly belts: readonly Belt[];
  readonly settings: BeltSettings;
  readonly today: DayKey;
  readonly crated: Readonly<Record<DrawerKind, readonly Task[]>>;
  readonly isUpright: boolean;
  /** The number of days by which the belt runs forward when it appears. */
  readonly runDays?: number | undefined;
  /** The previous scene. Its blocks slide from their old places to the new ones. */
  readonly before?: BeltStage | undefined;
}

export interface SceneActions {
  readonly hover: (block: DrawnBlock | undefined) => void;
  readonly press: (block: DrawnBlock) => void;
  readonly open: (block: DrawnBlock) => void;
  readonly drop: (block: DrawnBlock, drop: BeltDrop) => void;
  readonly toggle: (drawer: DrawerKind) => void;
}

/** The hue of a task, which is that of its pillar. */
export function taskHue(plan: PlanDocument, task: Task): number {
  return hueNumber(pillarHue(plan, recordById(plan.pillars, resolveTaskPillar(plan, task))));
}

const crateNames = { someday: 'Someday', done: 'Done today' } as const;

function renderCrate(
  space: BeltSpace,
  kind: DrawerKind,
  tasks: readonly Task[],
  toggle: () => void,
): HTMLElement {
  const { u, v, z } = space.crates[kind];
  const label = crateNames[kind];
  const corners = u.flatMap((eachU) => v.flatMap((eachV) => z.map((eachZ) => space.at(eachU, eachV, eachZ))));
  const count = plural(tasks.length, 'task');
  return buildElement(
    'button',
    {
      class: `pb-crate is-${kind}`,
      type: 'button',
      title: titleLines(tasks) || `Nothing in ${label}`,
      'aria-label': `${label}: ${count}. Open the list.`,
      style: space.placeIn(boundsOf(corners)),
      onClick: toggle,
    },
    makeSpan('pb-crate-name', `${label} · ${tasks.length}`),
  );
}

/** A text at a point of the scene. Its size stays the same, however large the scene is drawn. */
function wordsAt(space: BeltSpace, name: string, [x, y]: BeltPoint, text: string): HTMLElement {
  const { left, top } = space.placeIn({ left: x, top: y, right: x, bottom: y });
  return buildElement(
    'span',
    { class: `pb-words ${name}`, 'aria-hidden': 'true', style: { left, top } },
    text,
  );
}

function renderWords(space: BeltSpace, { plan, settings }: SceneContent): HTMLElement[] {
  const { belts, laneDepth } = space;
  const isOne = settings.mode === 'one';
  const rowNames = belts.flatMap(({ belt, v }) =>
    belt.rows.map(({ impact, firstLane, lanes }) => {
      const label = beltImpactRows.find(({ id }) => id === impact)?.label ?? '';
      const at = space.at(-0.45, v[0] + (firstLane + lanes / 2) * laneDepth);
      return wordsAt(space, 'pb-rowname', at, isOne ? label : label.slice(0, 3));
    }),
  );
  const beltNames = belts.map(({ belt, v }) => {
    const name = wordsAt(space, 'pb-beltname', space.at(nameAt, v[0] + 0.05), belt.name);
    const pillar = recordById(plan.pillars, belt.pillarId);
    if (pillar) name.style.setProperty('--name', hueTone(pillarHue(plan, pillar), '62% 42%'));
    return name;
  });
  const ticks = [
    ...beltTicks.map(({ days, label }) => ({ at: beltTickPosition(days), label, isNow: days === 0 })),
    { at: undatedTickPosition, label: undatedWords(settings.basis), isNow: false },
  ].map(({ at, label, isNow }) =>
    wordsAt(space, isNow ? 'pb-ticklabel is-now' : 'pb-ticklabel', rulerAt(space, at), label),
  );
  return [...(settings.mode === 'impact' ? [] : rowNames), ...(isOne ? [] : beltNames), ...ticks];
}

/** Lets the blocks slide from their previous places to the new ones. */
function slideIn(stage: BeltStage, blocks: readonly DrawnBlock[], content: SceneContent): void {
  const { runDays, before } = content;
  const { space } = stage;
  const came = ({ item, placed, foot, key }: DrawnBlock): BeltPoint | undefined => {
    if (runDays === undefined) return before?.feet.get(key);
    if (item.days === null) return undefined;
    const from = dayToBeltPosition(item.days + runDays) - beltBlockLength / 2 - item.place;
    const [still, moved] = [space.at(0, placed.v[0]), space.at(from, placed.v[0])];
    return [foot[0] + moved[0] - still[0], foot[1] + moved[1] - still[1]];
  };
  stage.element.classList.toggle('is-running', runDays !== undefined);
  for (const block of blocks) {
    const from = came(block);
    if (!from) continue;
    const [dx, dy] = [from[0] - block.foot[0], from[1] - block.foot[1]];
    if (Math.hypot(dx, dy) < 1) continue;
    block.element.classList.add('is-sliding');
    block.element.style.setProperty('--from', space.shift([dx, dy]));
  }
}

/** Draws the whole scene: the belts, the blocks, the crates and the texts. */
export function renderBeltScene(content: SceneContent, act: SceneActions): BeltStage {
  const { plan, belts, settings, today, crated, isUpright } = content;
  const isOne = settings.mode === 'one';
  const space = new BeltSpace(belts, isOne, isUpright);
  const hues = (tasks: readonly Task[]) => tasks.map((task) => taskHue(plan, task));
  const crate = (kind: DrawerKind) => renderCrate(space, kind, crated[kind], () => act.toggle(kind));
  const ground = drawGround(space, { someday: hues(crated.someday), done: hues(crated.done) });
  const stage = new BeltStage(space, ground, { someday: crate('someday'), done: crate('done') });

  const look = { basis: settings.basis, today };
  const labelLength = isOne && !isUpright ? 22 : 16;
  const blocks = space.belts.flatMap((placed) => {
    const nearness = ({ place, lane }: Belt['items'][number]) => place + lane * space.laneDepth * 1.27;
    return [...placed.belt.items]
      .sort((a, b) => nearness(a) - nearness(b))
      .map((item) =>
        drawBlock(space, placed, item, { ...look, labelLength, hue: taskHue(plan, item.tasks[0]) }),
      );
  });
  stage.blocks = blocks;
  for (const block of blocks) {
    const { control } = block;
    bindBlockDrag(stage, block, look, {
      press: () => act.press(block),
      drop: (drop) => act.drop(block, drop),
    });
    const hover = (over: DrawnBlock | undefined) => () => {
      if (!stage.isCarrying) act.hover(over);
    };
    control.addEventListener('pointerenter', hover(block));
    control.addEventListener('pointerleave', hover(undefined));
    control.addEventListener('focus', hover(block));
    control.addEventListener('blur', hover(undefined));
    stage.feet.set(block.key, block.foot);
  }
  stage.element.append(
    buildElement(
      'div',
      {
        class: 'pb-blocks',
        role: 'group',
        'aria-label': 'Tasks on a conveyor belt, coming nearer as their date nears',
      },
      blocks.map(({ element }) => element),
    ),
    ...renderWords(space, content),
  );
  bindBlockKeys(stage, blocks, shownBeltRows(settings), look, act);
  slideIn(stage, blocks, content);
  showLabels(stage.element, blocks);
  return stage;
}
