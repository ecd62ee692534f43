/*
 * Checks the functions for announcements on plain values: which drafts are refused, how audiences
 * and times are worded, and the way from a kept announcement to a draft and back to a moment.
 */
import { expect, test } from 'vitest';
import {
  type Announcement,
  audienceText,
  checkAnnouncement,
  draftOf,
  newDraft,
  sendMoment,
  whenText,
} from './announcement.ts';

const draft = { ...newDraft(new Date()), title: 'New', body: 'Here it is.' };

// Each case changes one field of a valid draft. "#nowhere" has the right form but names no known
// page, while "#to day" fails on its space.
test.each([
  [{ title: ' ' }, 'Give it a title.'],
  [{ title: 'x'.repeat(120) }, undefined],
  [{ title: 'x'.repeat(121) }, 'Keep the title under 120 characters.'],
  [{ body: '' }, 'Write a message.'],
  [{ link: ' #today ' }, undefined],
  [{ link: 'https://orvane.example/new' }, undefined],
  [{ link: 'http://orvane.example' }, 'A link starts with https:// (or # for a page in the app).'],
  [{ link: '#nowhere' }, 'A link starts with https:// (or # for a page in the app).'],
  [{ link: '#to day' }, 'A link starts with https:// (or # for a page in the app).'],
])('a draft with %j: %s', (fields, problem) => {
  expect(checkAnnouncement({ ...draft, ...fields })).toBe(problem);
});

test('an audience and what became of an announcement are told in words', () => {
  expect(audienceText({})).toBe('All');
  expect(audienceText({ activity: 'active', test: 'off' })).toBe('Active · test features off');
  // Months count from zero, so 10 is November. Local parts keep the texts below the same in every
  // time zone.
  const sendAt = new Date(2026, 10, 17, 9, 0);
  const kept: Announcement = {
    ...{ id: 'a', title: 'T', body: 'B', link: null, channels: 'both', audience: null, counts: null },
    ...{ send_at: sendAt.toISOString(), sent_at: null, status: 'scheduled' },
  };
  expect(whenText(kept)).toBe('Tue, Nov 17, 9:00 AM');
  expect(whenText({ ...kept, status: 'canceled' })).toBe('Cancelled (Tue, Nov 17, 9:00 AM)');
  // With sent_at null the time falls back to send_at, and an app count of 0 is left out.
  expect(whenText({ ...kept, status: 'sent', counts: { app: 0, email: 7 } })).toBe(
    'Tue, Nov 17, 9:00 AM · 7 emails',
  );
  expect(draftOf(kept)).toMatchObject({
    id: 'a',
    link: '',
    when: 'later',
    date: '2026-11-17',
    time: '09:00',
  });
  expect(sendMoment(draftOf(kept))).toEqual(sendAt);
});
