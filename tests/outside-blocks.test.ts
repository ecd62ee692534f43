import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { makePlan } from './kit/plans.ts';
import { expectAccessible, pressOn, visit } from './kit/visit.ts';

const column = (kind: string, config: object) => ({
  id: `column-${kind}`,
  span: 1,
  blocks: [{ id: kind, kind, title: '', config: { ...config } }],
});

test('a page can show the weather, the news, a video and a website without the browser blocking them', async () => {
  const columns = [
    column('weather', { days: 3 }),
    column('news', {}),
    column('video', { url: 'https://youtu.be/abcdef1', size: 'small' }),
    column('website', { url: '', height: 320 }),
  ];
  const view = { id: 'outside', name: 'Outside', order: 0, rows: [{ id: 'row', height: 0, columns }] };
  const plan = makePlan({ dashboards: [view], settings: { betaNoticeSeen: true } });
  const stored = { ...(await signedIn('outside@example.org')), 'orvane.data.v1': JSON.stringify(plan) };
  const page = await visit('/#views?q=outside', { stored });

  const video = page.frameLocator('[title="Video"]');
  await video.getByRole('button', { name: 'Play' }).click();

  await page.getByRole('textbox', { name: 'City or town' }).fill('Amst');
  await page.getByRole('main').getByRole('button', { name: 'Find' }).click();
  await pressOn(page, 'Amsterdam, North Holland, Netherlands');
  await page.getByText(/^Today -?\d+° \/ -?\d+°/).waitFor();

  await pressOn(page, 'NASA');
  const headline = page.getByRole('link', { name: /\d+[mh]$/ }).first();
  expect(await headline.getAttribute('rel')).toBe('noopener noreferrer');

  await page.getByRole('textbox', { name: 'Paste a web address' }).fill(new URL('/terms', page.url()).href);
  await pressOn(page, 'Add');
  await page.frameLocator('[title="Website"]').getByRole('heading', { level: 1 }).waitFor();

  // The page was redrawn in the meantime, but the video continues.
  await video.getByRole('button', { name: 'Playing' }).waitFor();
  await expectAccessible(page);
});
