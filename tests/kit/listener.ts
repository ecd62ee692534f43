import type { CDPSession, Page } from 'playwright';

type Node = Awaited<ReturnType<typeof treeOf>>[number];

const sessions = new WeakMap<Page, CDPSession>();

/** The page as screen readers get it. */
async function treeOf(page: Page) {
  const session = sessions.get(page) ?? (await page.context().newCDPSession(page));
  sessions.set(page, session);
  return (await session.send('Accessibility.getFullAXTree')).nodes;
}

const roleOf = ({ ignored, role }: Node): string => (ignored ? '' : String(role?.value));
const nameOf = ({ name }: Node): string => String(name?.value ?? '').trim();
const tipOf = ({ description }: Node): string => String(description?.value ?? '').trim();
const isChoice = ({ properties = [] }: Node): boolean => properties.some(({ name }) => name === 'pressed');

const controls = /^(button|link|textbox|searchbox|combobox|checkbox|switch|slider|tab|menuitem)$/;
/**
 * The roles of surroundings that screen readers announce. In different surroundings, controls can have the same name.
 */
const places =
  /^(group|region|dialog|listitem|row|form|article|radiogroup|tabpanel|navigation|main|complementary)$/;

/** What somebody who only listens would have to guess, in the frontmost window or on the page itself. */
export async function listenerFaults(page: Page): Promise<string[]> {
  const nodes = await treeOf(page);
  const byId = new Map(nodes.map((node) => [node.nodeId, node]));
  const around = (node: Node): Node[] => {
    const parent = byId.get(node.parentId ?? '');
    return parent ? [parent, ...around(parent)] : [];
  };
  const front = nodes.findLast((node) => roleOf(node) === 'dialog');
  const faults: string[] = [];
  const heard = new Set<string>();
  for (const node of nodes) {
    const [role, name, tip] = [roleOf(node), nameOf(node), tipOf(node)];
    if (!controls.test(role)) continue;
    const outer = around(node);
    // The parts of a time field belong to the browser.
    if ((front && !outer.includes(front)) || outer.some((each) => roleOf(each).startsWith('Input'))) continue;
    const place = outer.find((each) => places.test(roleOf(each)) && (nameOf(each) || roleOf(each) === 'row'));
    const where = place ? `${roleOf(place)} “${nameOf(place)}”` : 'the page';
    if (tip && tip === name) faults.push(`${role} “${name}” in ${where} is said twice`);
    const key = [place?.nodeId, role, name, tip].join('|');
    // A window can be closed at its top and at its foot.
    if (heard.has(key) && name !== 'Close') faults.push(`${where} has several of ${role} “${name}”`);
    heard.add(key);
    const beside = byId.get(node.parentId ?? '')?.childIds?.filter((id) => {
      const other = byId.get(id);
      return other !== undefined && isChoice(other);
    });
    if (
      isChoice(node) &&
      (beside?.length ?? 0) > 1 &&
      (!place || /^(dialog|main|navigation)$/.test(roleOf(place)))
    )
      faults.push(`${where} does not tell what “${name}” chooses`);
  }
  return [...new Set(faults)];
}
