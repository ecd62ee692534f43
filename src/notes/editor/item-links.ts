import { safeLink } from '#foundation/safe-link.ts';

/** The kinds of items that a text can link to. */
export type TextLinkKind = 'task' | 'event';

/** Lets the person choose items of the plan to link to, and opens them. */
export interface RichLinkProvider {
  pick(done: (link: { kind: TextLinkKind; id: string; label: string }) => void): void;
  open(kind: TextLinkKind, id: string): void;
}

let richLinkProvider: RichLinkProvider | undefined;

/** The registered provider, if any. */
export function linkProvider(): RichLinkProvider | undefined {
  return richLinkProvider;
}

const inText = ':is(.rich-body, .rich-view, [data-rich])';

/** Matches the start of an e-mail link. */
export const mailLink = /^mailto:/i;

function followLink(event: MouseEvent): void {
  const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>(`${inText} a`);
  if (!link) return;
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

/** Makes links to items of the plan work. A later provider replaces an earlier one. */
export function registerRichLinkProvider(provider: RichLinkProvider): void {
  document.addEventListener('click', followLink);
  document.addEventListener('keydown', followByKey);
  richLinkProvider = provider;
}
