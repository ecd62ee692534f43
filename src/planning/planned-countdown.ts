import { Remembered } from '#foundation/reads.ts';

/** Whether a finished plan leads on to Today by itself, or the person has chosen to stay. */
export type PlannedCountdownState = 'off' | 'count' | 'stay';

const length = 5000;

const state = new Remembered<PlannedCountdownState>('off');
let end = 0;

export function plannedCountdownState(): PlannedCountdownState {
  return state.value;
}

/** When the count reaches nought, or 0 while there is none. */
export function plannedCountdownEnd(): number {
  return end;
}

export function startPlannedCountdown(): void {
  end = Date.now() + length;
  state.value = 'count';
}

export function stopPlannedCountdown(): void {
  end = 0;
  state.value = 'off';
}

export function stayWithPlan(): void {
  end = 0;
  state.value = 'stay';
}
