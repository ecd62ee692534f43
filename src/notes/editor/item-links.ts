import { safeLink } from '#foundation/safe-link.ts';

/** What a text can link to in the plan. */
export type LinkedKind = 'task' | 'event';

/** Lets the person choose things of the plan to link to, and opens them. */
export interface RichLinkProvider {
  pick(done: (link: { kind: LinkedKind; id: string; label: string }) => void): void;
  open(kind: LinkedKind, id: string): void;
}

let richLinkProvider: RichLinkProvider | undefined;

/** Who knows the things of the plan, if anybody does. */
export function linkProvider(): RichLinkProvider | undefined {
  return richLinkProvider;
}

const inText = ':is(.rich-body, .rich-view, [data-rich])';

/** How an address of mail begins. */
export const mailLink = /^mailto:/i;

function followLink(event: MouseEvent): void {
  const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>(`${inText} a`);
  if (!link) return;
  // Its words were only selected.
  if (link.isContentEditable && !getSelection()?.isCollapsed) return;
  const { k: kind, id } = link.dataset;
  if ((kind === 'task' || kind === 'event') && id) {
    event.preventDefault();
    richLinkProvider?.open(kind, id);
  } else if (link.isContentEditable) {
    event.preventDefault();
    const address = mailLink.test(link.href) ? link.href : safeLink(link.href);
    if (address) open(address, '_blank', 'noopener,noreferrer');
  }
}

function followByKey({ key, target }: KeyboardEvent): void {
  const isLink = target instanceof HTMLElement && target.matches(`${inText} a[data-k]`);
  if (key === 'Enter' && isLink) target.click();
}

/** Makes links to things of the plan work, with the first provider; a later one takes its place. */
export function registerRichLinkProvider(provider: RichLinkProvider): void {
  document.addEventListener('click', followLink);
  document.addEventListener('keydown', followByKey);
  richLinkProvider = provider;
}
