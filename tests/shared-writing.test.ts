import type { Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { standInKey } from '../backend/local/stand-in-key.ts';
import { signedIn } from './kit/account.ts';
import { makeList, makeNote, makePlan, makeTask } from './kit/plans.ts';
import { phoneDevice, visit } from './kit/visit.ts';
import { Visitor } from './kit/visitor.ts';

// How long people write here, in seconds. Try some minutes after a change to how texts are merged.
const writingS = Number(process.env.ORVANE_WRITING_S ?? 10);

/** Ann's list and notebook, which Cora manages with her. Ann has a laptop and a phone; Pia takes part. */
async function openHousehold() {
  const sections = [{ id: 's-1', name: 'Songs', order: 0 }];
  const plan = makePlan({
    settings: { betaNoticeSeen: true, calendarInviteSeen: true },
    lists: [
      makeList('Inbox', { isInbox: true }),
      makeList('Trip', {
        lanes: [
          { id: 'ln-do', name: 'Do', order: 0 },
          { id: 'ln-van', name: 'Van', order: 1 },
        ],
      }),
    ],
    tasks: [makeTask('Boxes', { listId: 'l-trip', laneId: 'ln-do' })],
    notepads: [{ id: 'nb-1', name: 'Choir', order: 0, createdAt: '2024-01-01', sections }] as never,
    notes: [{ ...makeNote('Songs', { body: 'First' }), notebookId: 'nb-1', sectionId: 's-1' }],
  });
  const stored = async (name: string) => signedIn(`${name}@writing.example`);
  const [ann, cora, pia] = await Promise.all([stored('ann'), stored('cora'), stored('pia')]);
  const laptop = await visit('/#notepad?q=nb-1', {
    stored: { ...ann, 'orvane.data.v1': JSON.stringify(plan) },
  });
  const asPerson = (device: Record<string, string>) => {
    const session = JSON.parse(device['orvane.session.v1'] ?? '');
    const person = new Visitor({ url: new URL(inject('address')).origin, key: standInKey() }, session.email);
    return Object.assign(person, { token: session.accessToken, id: session.userId });
  };
  const prefer = { prefer: 'return=representation' };
  const shares: string[] = [];
  for (const [board_kind, object_id, name] of [
    ['list', 'l-trip', 'Trip'],
    ['notebook', 'nb-1', 'Choir'],
  ]) {
    const share = { kind: 'board', board_kind, object_id, name, meta: {} };
    const { body } = await asPerson(ann).ask('POST', '/rest/v1/shares', share, prefer);
    const { id } = body[0];
    shares.push(id);
    for (const [device, role] of [
      [cora, 'coowner'],
      [pia, 'participant'],
    ] as const) {
      const person = asPerson(device);
      const member = { share_id: id, email: person.email, role, perms: { edit: true } };
      await asPerson(ann).ask('POST', '/rest/v1/share_members', member, prefer);
      await person.call('claim_shares');
      await person.call('respond_share', { sid: id, accept: true });
    }
  }
  await expect
    .poll(async () => (await asPerson(cora).ask('GET', '/rest/v1/shared_records')).body.length)
    .toBe(2);
  const [, book] = shares;
  const reader = { role: 'viewer', perms: {} };
  return {
    shares,
    laptop,
    phone: await visit('/#notepad?q=nb-1', { stored: ann, ...phoneDevice }),
    cora: await visit(`/#shared?q=${book}`, { stored: cora }),
    pia: await visit(`/#shared?q=${book}`, { stored: pia }),
    /** Lets everybody but Ann only read from now on. */
    letOnlyRead: () => asPerson(ann).ask('PATCH', '/rest/v1/share_members?status=eq.active', reader),
  };
}

/** Writes lines at the end of the page that is open, each with a number, until the time is over. */
async function writeLines(page: Page, name: string, pauseMs: number): Promise<string[]> {
  const text = page.locator('main [contenteditable="true"]');
  const lines: string[] = [];
  const end = Date.now() + writingS * 1000;
  while (Date.now() < end) {
    const line = `${name} has written line ${lines.length + 1}.`;
    lines.push(line);
    await text.click();
    await page.keyboard.press('Control+End');
    await page.keyboard.press('Enter');
    await page.keyboard.type(line, { delay: 60 });
    await page.waitForTimeout(pauseMs);
  }
  return lines;
}

test(
  'what people write on a shared page is there once for everybody, with all devices open, until they may only read',
  async () => {
    const { laptop, phone, cora, pia, letOnlyRead } = await openHousehold();
    const pages = [laptop, phone, cora, pia];
    for (const page of pages) await page.getByText('First').first().waitFor();
    const written = await Promise.all([
      writeLines(cora, 'Cora', 500),
      writeLines(pia, 'Pia', 9_000),
      writeLines(laptop, 'Ann', 7_000),
    ]);
    const lines = ['First', ...written.flat()].sort();
    for (const page of pages) {
      // Nobody leaves the text or presses anything: what the others write comes by itself.
      const read = async () => {
        const text = await page.locator('main [contenteditable="true"]').innerText();
        return text.split('\n').filter(Boolean).sort();
      };
      await expect.poll(read, { interval: 1_000, timeout: 90_000 }).toEqual(lines);
    }
    await pia.evaluate(() => (document.activeElement as HTMLElement | null)?.blur());
    await letOnlyRead();
    const fields = () => pia.locator('main [contenteditable="true"]').count();
    await expect.poll(fields, { interval: 1_000, timeout: 90_000 }).toBe(0);
  },
  180_000 + writingS * 1000,
);
