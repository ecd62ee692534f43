import { expect, onTestFinished, test, vi } from 'vitest';
import { Browser, openBrowsers, Tab } from '#kit/browsers.ts';
import { emptyDeviceStorage } from '#kit/device-storage.ts';
import { PlanPage } from '#kit/plan-page.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { newSharer, openSharer, type Sharer } from '#kit/sharers.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import { password } from '#kit/visitor.ts';
import { ShareEngine } from './share-engine.ts';

/** A list with one task that Ann shares, and that Bob manages with her. */
async function shareTrip() {
  // The tests address this list and task as l-trip and t-tickets, so a new title here means
  // changing those ids too.
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Trip')],
    tasks: [makeTask('Tickets', { listId: 'l-trip' })],
  });
  const [ann, bob] = await Promise.all([newSharer(standIn, 'ann', store), newSharer(standIn, 'bob')]);
  const { id = '' } = (await ann.engine.shareBoard('list', 'l-trip', 'Trip')) ?? {};
  await vi.waitFor(() => expect(ann.engine.available).toBe(true));
  await ann.engine.invite(id, bob.visitor.email, 'coowner');
  // Bob's engine has to fetch the invitation before he can respond to it.
  await bob.engine.run();
  // The first acceptance gets no answer, and the share must still be listed exactly once
  // afterwards.
  standIn.faults.add({ fault: 'no-answer', at: 'respond_share', times: 1 });
  await bob.engine.respond(id, true);
  expect(bob.engine.incoming()).toHaveLength(1);
  // Reads the sharer's own copy without syncing, so run the engine first if changes by others
  // matter.
  const seenBy = ({ engine }: Sharer) => engine.recordsOf(id).map(({ data }) => data);
  return { ann, bob, id, seenBy };
}

test('changes on a bad connection arrive once, whichever answers are lost', async () => {
  const { ann, bob, id } = await shareTrip();
  const { engine } = bob;
  const refused = vi.fn();
  engine.onRefused = refused;
  for (const fault of ['lost-answer', 'no-answer'] as const) {
    // One fault per method, each used up after one request, so that the new task and the edit are
    // both hit and a repeated request can get through.
    standIn.faults.add({ fault, at: 'shared_records', method: 'POST', times: 1 });
    standIn.faults.add({ fault, at: 'shared_records', method: 'PATCH', times: 1 });
    await Promise.all([
      engine.addTask(id, `Visa ${fault}`, null),
      engine.editTask(id, 't-tickets', { note: fault }),
    ]);
    await ann.engine.run();
    const tasks = ann.store.data.tasks.map(({ title, note }) => [title, note]);
    expect(tasks).toContainEqual(['Tickets', fault]);
    // Counts the matches, because a containment check would also pass if a repeated request had
    // added the task twice.
    expect(tasks.filter(([title]) => title === `Visa ${fault}`)).toHaveLength(1);
  }
  // A repeated request that meets its own earlier write must not count as a conflict with somebody
  // else.
  expect(refused).not.toHaveBeenCalled();
});

test('if an answer was lost, the text isn’t written a second time over later changes of others', async () => {
  const { ann, bob, id, seenBy } = await shareTrip();
  const page = openSharer(bob.visitor);
  await page.engine.run();
  standIn.faults.add({ fault: 'lost-answer', at: 'shared_records', method: 'PATCH', times: 1 });
  // Not awaited, so that the other page can write while this edit is still waiting for its answer.
  const writing = bob.engine.editTask(id, 't-tickets', { note: 'Two seats' });
  // Once the other page sees the note, the write has been applied although its answer was lost.
  // The next edit then builds on “Two seats” and replaces it.
  await vi.waitFor(async () => {
    await page.engine.run();
    expect(seenBy(page)).toMatchObject([{ note: 'Two seats' }]);
  });
  await page.engine.editTask(id, 't-tickets', { note: '2 seats\nBy the window' });
  // Without this wait, Ann could look before a repeated request had a chance to do damage.
  await writing;
  await ann.engine.run();
  expect(ann.store.data.tasks.map(({ note }) => note)).toEqual(['2 seats\nBy the window']);
});

test('text that two people write on a task at the same time is all kept, whichever version each of them saw', async () => {
  const { bob, id, seenBy } = await shareTrip();
  const page = openSharer(bob.visitor);
  await page.engine.run();
  // The other page doesn't run after this, so its next edit starts from a copy without this note.
  await bob.engine.editTask(id, 't-tickets', { note: 'Two seats' });
  // The second change is based on text that has been merged with other changes in the meantime.
  await Promise.all([
    page.engine.editTask(id, 't-tickets', { note: 'Window' }),
    page.engine.editTask(id, 't-tickets', { note: 'Window, if there is one' }),
  ]);
  await bob.engine.run();
  // This window was opened when the note was still empty.
  await bob.engine.editTask(id, 't-tickets', { note: 'No night train' }, { note: '' });
  // Four texts were written but three lines remain, because “Window, if there is one” replaces the
  // same page's “Window”. Sorting keeps the order of merging out of the check.
  const [task] = seenBy(bob);
  const lines = task && 'note' in task && task.note?.split('\n').sort();
  expect(lines).toEqual(['No night train', 'Two seats', 'Window, if there is one']);
});

test('changes that were being sent when the browser was killed are sent later, once, by any tab', async () => {
  const { ann, bob, id } = await shareTrip();
  openBrowsers(20);
  const [desk, browser] = [new Tab(new Browser()), new Browser()];
  onTestFinished(() => {
    for (const each of [desk.browser, browser]) each.kill();
    vi.unstubAllGlobals();
  });
  const open = async () => {
    const page = await PlanPage.open(browser);
    // The tabs share one browser, so a tab that finds a stored user skips signing in.
    if (!page.do((_, sync) => sync.storedUserId)) await page.signIn(bob.visitor.email, password);
    const engine = page.do((store, sync) => new ShareEngine(store, sync));
    await page.do(() => engine.run());
    return { page, engine };
  };
  const [one, two] = [await open(), await open()];
  // Copied before the edit, so it has no entry that the edit adds to the browser's storage.
  const stored = new Map(browser.stored);
  // Without a number of times, this fault lasts until the faults are cleared, which keeps the edit
  // from finishing before the browser is killed.
  standIn.faults.add({ fault: 'no-answer', at: 'shared_records', method: 'PATCH' });
  void one.page.do(() => one.engine.editTask(id, 't-tickets', { note: 'Two seats' }));
  await two.page.do(() => two.engine.run());
  browser.kill(stored);
  standIn.faults.clear();

  // Both tabs start together, so either may find the unsent change, and they must not both write
  // it.
  await Promise.all([open(), open()]);
  await vi.waitFor(async () => {
    await desk.run(() => ann.engine.run());
    expect(ann.store.data.tasks.map(({ note }) => note)).toEqual(['Two seats']);
  });
  const { body } = await ann.visitor.ask('GET', '/rest/v1/shared_records');
  // Arrays have to match in length here, so a second write to the task would fail the test.
  expect(body).toMatchObject([{ writes: [expect.any(String)] }]);
});

test('if two people change different fields of a task at the same time, both changes are kept', async () => {
  const { ann, bob, id, seenBy } = await shareTrip();
  ann.store.updateTask('t-tickets', { deadline: '2026-05-01' });
  await ann.engine.run();
  // Bob hasn't run since Ann set the deadline, so his edit starts from a version without it.
  await bob.engine.editTask(id, 't-tickets', { title: 'Train tickets' });
  expect(seenBy(bob)).toMatchObject([{ title: 'Train tickets', deadline: '2026-05-01' }]);
  const refused = vi.fn();
  bob.engine.onRefused = refused;
  // Ann fetches “Train tickets” before she renames it. Bob's next title is still based on “Train
  // tickets”, so both changed the same field and his is refused.
  await ann.engine.run();
  ann.store.updateTask('t-tickets', { title: 'Night train' });
  await ann.engine.run();
  await bob.engine.editTask(id, 't-tickets', { title: 'Day train' });
  expect(refused).toHaveBeenCalledWith(
    expect.objectContaining({ change: { data: { title: 'Day train' } } }),
    expect.stringContaining('It’s now called “Night train”.'),
  );
});

test('changes without a network survive a reload, and don’t overwrite later changes of others', async () => {
  const stored = emptyDeviceStorage();
  onTestFinished(() => void vi.unstubAllGlobals());
  const { ann, bob, id, seenBy } = await shareTrip();
  const page = openSharer(bob.visitor);
  await page.engine.run();

  // A promise that never settles gives neither success nor failure, so the three changes stay
  // unsent. Only this page's account is affected.
  const rest = vi.spyOn(page.account, 'rest').mockReturnValue(new Promise(() => {}));
  void page.engine.editTask(id, 't-tickets', { title: 'Train tickets' });
  void page.engine.editTask(id, 't-tickets', { note: 'Two seats' });
  void page.engine.addTask(id, 'Visa', null);
  await vi.waitFor(() => expect(rest).toHaveBeenCalled());
  ann.store.updateTask('t-tickets', { title: 'Bus tickets' });
  await ann.engine.run();

  // A second engine for the same visitor plays the reloaded page, and has to find the changes in
  // device storage.
  const next = openSharer(bob.visitor);
  await next.engine.run();
  // The refused title has to leave the storage as well, not just the changes that were accepted.
  await vi.waitFor(() => expect([...stored.keys()].filter((key) => key.includes('unsent'))).toEqual([]));
  await ann.engine.run();
  // Ann's title arrived first and stays, while Bob's note and new task don't conflict with it and
  // are kept.
  expect(seenBy(next)).toMatchObject([{ title: 'Bus tickets', note: 'Two seats' }, { title: 'Visa' }]);
  const notes = Object.fromEntries(ann.store.data.tasks.map(({ title, note }) => [title, note]));
  expect(notes).toEqual({ 'Bus tickets': 'Two seats', Visa: undefined });
});
