import { huddleDefaults, leftoverDefaults } from '#plan/document/plan-constants.ts';
import type { HuddlePrefs, HuddleSchedule, LeftoverPrefs } from '#plan/document/settings-types.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { type HuddleOffer, huddlesDue, withLastRun } from '#plan/planning/huddles.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the person chose about planning check-ins. */
export const preferenceReads = {
  /** The planning check-ins that are offered now. */
  huddlesOnOffer(this: PlanStore): HuddleOffer[] {
    return huddlesDue(this.huddleSchedules);
  },
};

/** What the person chose about planning check-ins, leftovers and the theme. */
export const preferenceOperations = {
  setHuddlePrefs(this: PlanStore, changes: Partial<HuddlePrefs>): void {
    this.updateSettings({ huddle: { ...huddleDefaults, ...this.data.settings.huddle, ...changes } });
  },

  addHuddleSchedule(this: PlanStore, fields: Partial<Omit<HuddleSchedule, 'id'>> = {}): HuddleSchedule {
    const schedule: HuddleSchedule = {
      id: this.id('hs'),
      cadence: 'weekly',
      horizon: 'week',
      at: '17:00',
      on: 0,
      enabled: true,
      lastRunAt: null,
      ...fields,
    };
    this.setHuddlePrefs({ schedules: [...this.huddleSchedules, schedule] });
    return schedule;
  },

  updateHuddleSchedule(this: PlanStore, id: string, changes: Partial<Omit<HuddleSchedule, 'id'>>): void {
    const schedules = this.huddleSchedules;
    if (!schedules.some((schedule) => schedule.id === id)) return;
    this.setHuddlePrefs({
      schedules: schedules.map((schedule) => (schedule.id === id ? { ...schedule, ...changes } : schedule)),
    });
  },

  removeHuddleSchedule(this: PlanStore, id: string): void {
    const others = this.huddleSchedules.filter((schedule) => schedule.id !== id);
    if (others.length < this.huddleSchedules.length) this.setHuddlePrefs({ schedules: others });
  },

  /** Remembers that a planning check-in was held. This settles every check-in on offer. */
  noteHuddle(this: PlanStore, horizon: string): void {
    trackEvent('review_completed', { kind: 'checkin', horizon });
    const heldOn = new Map(this.huddlesOnOffer().map((offer) => [offer.schedule.id, offer.occurrence]));
    const schedules = this.huddleSchedules.map((schedule) => {
      const day = heldOn.get(schedule.id);
      return day ? withLastRun(schedule, day) : schedule;
    });
    const lastAt = new Date().toISOString();
    this.setHuddlePrefs({ horizon, lastAt, ...(schedules.length && { schedules }) });
  },

  setLeftoverPrefs(this: PlanStore, changes: Partial<LeftoverPrefs>): void {
    this.updateSettings({ leftovers: { ...leftoverDefaults, ...this.data.settings.leftovers, ...changes } });
  },

  setTheme(this: PlanStore, theme: string): void {
    this.updateSettings({ theme });
  },
};
