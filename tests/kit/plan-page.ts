import { openPlan } from '#cloud/open-plan.ts';
import type { SyncEngine } from '#cloud/sync-engine.ts';
import { newPlan } from '#plan/upgrade/upgrade.ts';
import { DeviceRepository } from '#store/device-repository.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { RecentDatabase } from '#store/recent-changes.ts';
import { type Browser, Tab } from './browsers.ts';

/** The part of the application that keeps the plan, running in one tab and started as the page starts it. */
export class PlanPage {
  readonly tab: Tab;
  readonly store: PlanStore;
  readonly sync: SyncEngine;
  /** The first sync cycle, if somebody was signed in. */
  readonly started: Promise<void>;

  private constructor(tab: Tab, store: PlanStore, sync: SyncEngine) {
    this.tab = tab;
    this.store = store;
    this.sync = sync;
    tab.addEventListener('pagehide', () => store.flushSync());
    tab.addEventListener('visibilitychange', () => tab.isHidden && store.flushSync());
    this.started = sync.start();
  }

  /** Opens a tab; `before` does what happens in it before the sync engine starts. */
  static open(browser: Browser, before = (_: SyncEngine): unknown => undefined): Promise<PlanPage> {
    const tab = new Tab(browser);
    return tab.run(async () => {
      const opened = await openPlan(new DeviceRepository(), new RecentDatabase(), {
        synced() {},
      });
      if (opened.kind === 'unreadable') {
        tab.close({ crash: true });
        throw new Error(opened.reason);
      }
      await opened.settle();
      before(opened.sync);
      return new PlanPage(tab, opened.store, opened.sync);
    });
  }

  /** Does something in the tab, in a single turn of its event loop. */
  do<Result>(work: (store: PlanStore, sync: SyncEngine) => Result): Result {
    return this.tab.run(() => work(this.store, this.sync));
  }

  signIn(email: string, password: string): Promise<void> {
    return this.do((_, sync) => sync.signInWithPassword(email, password));
  }

  /** Signs out and removes everything from the device. */
  signOut(): void {
    this.do((store, sync) => sync.signOut(() => store.replaceAll(newPlan())));
  }
}
