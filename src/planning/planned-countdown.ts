import { Signal } from '#foundation/signals.ts';

/** Whether a countdown to Today is running, or the person has chosen to stay. */
export type PlannedCountdownState = 'off' | 'count' | 'stay';

const length = 5000;

const state = new Signal<PlannedCountdownState>('off');
let end = 0;

export function plannedCountdownState(): PlannedCountdownState {
  return state.value;
}

/** The timestamp at which the countdown ends, or 0 if there is none. */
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
