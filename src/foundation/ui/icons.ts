/** The path of a box with rounded corners. */
function box(x: number, y: number, width: number, height: number, r = 2.5): string {
  const corner = (dx: number, dy: number) => `a${r} ${r} 0 0 1 ${dx} ${dy}`;
  const across = width - 2 * r;
  const down = height - 2 * r;
  return `M${x + r} ${y}h${across}${corner(r, r)}v${down}${corner(-r, r)}h${-across}${corner(-r, -r)}v${-down}${corner(r, -r)}z`;
}

/** The path of a circle. */
function ring(x: number, y: number, r: number): string {
  return `M${x + r} ${y}a${r} ${r} 0 1 1 ${-2 * r} 0 ${r} ${r} 0 0 1 ${2 * r} 0z`;
}

/** The path of a dot that is slightly wider than a line. */
function dot(x: number, y: number): string {
  return `M${x - 0.45} ${y - 0.45}h.9v.9h-.9z`;
}

/** The path of a star with four points and concave sides. */
function star(x: number, y: number, r: number): string {
  const near = r * 0.12;
  const far = r * 0.72;
  const side = (dx: number, dy: number, ax: number, ay: number, bx: number, by: number) =>
    `c${ax} ${ay} ${bx} ${by} ${dx} ${dy}`;
  return (
    `M${x} ${y - r}` +
    side(r, r, near, far, r - far, r - near) +
    side(-r, r, -far, near, near - r, r - far) +
    side(-r, -r, -near, -far, far - r, near - r) +
    side(r, -r, far, -near, r - near, far - r) +
    'z'
  );
}

const cross = 'M6 6l12 12M18 6L6 18';
const pencilBeside = 'M14 21l.7-3.1 4.8-4.8a1.7 1.7 0 0 1 2.4 2.4l-4.8 4.8z';
const weekdays = [2.25, 5.25, 8.25, 11.25, 14.25, 17.25, 20.25];

/**
 * The line icons by name. Each is one path in a box of 24 by 24, and reaches from 3 to 21. Screens, page help and
 * stored shortcuts refer to the names.
 */
export const iconPaths = {
  signOut: 'M10 4H6.5A2.5 2.5 0 0 0 4 6.5v11A2.5 2.5 0 0 0 6.5 20H10M16 8l4 4-4 4M20 12H9.5',
  planToday: 'M3 18.5h18M7 18.5a5 5 0 0 1 10 0M12 5.5v4M4.8 11.3l2 2M19.2 11.3l-2 2',
  planTomorrow: `${ring(12, 12, 9)}M8.7 9.7v4.6M6.4 12H11M13.9 10l2.2-1.7v7.4`,
  planWeek: weekdays.map((x) => `M${x} 6v12`).join(''),
  planMonth: [4.5, 9, 13.5, 18].flatMap((y) => weekdays.map((x) => `M${x} ${y}v1.5`)).join(''),
  tabOrvane: 'M20 4.5v15H4z',
  tabDo: 'M3.5 13L9 18.5 20.5 6',
  tabNotes: `M18 9V5.5A2.5 2.5 0 0 0 15.5 3h-7A2.5 2.5 0 0 0 6 5.5v13A2.5 2.5 0 0 0 8.5 21h2M3.5 8H7M3.5 12H7M3.5 16H7${pencilBeside}`,
  account: `${ring(12, 8, 4)}M4.5 20.5c.6-3.9 3.5-5.8 7.5-5.8s6.9 1.9 7.5 5.8`,
  assistant: `${star(10, 13.5, 7.5)}M18.5 3v5M16 5.5h5`,
  check: 'M5 12.5l4.5 4.5L19 7.5',
  task: `${box(4, 4, 16, 16)}M8 12.3l2.8 2.8L16 9.5`,
  orvane: 'M21 3.5v17H3zM12.2 15.2l2 2 3.6-4',
  bell: 'M6 10a6 6 0 0 1 12 0c0 4 1 5.4 2.3 7H3.7C5 15.4 6 14 6 10zM9.8 20.4a2.5 2.5 0 0 0 4.4 0',
  wifiOff: `M4 4l16 16M2.8 9.6a13 13 0 0 1 4.3-2.7M11.2 6a13 13 0 0 1 10 3.6M6.3 13.4a8.3 8.3 0 0 1 4.4-2.3M15.7 11.9a8.3 8.3 0 0 1 2 1.5${dot(12, 18.5)}`,
  alert: `M10.4 4.4L2.9 17.6a1.8 1.8 0 0 0 1.6 2.7h15a1.8 1.8 0 0 0 1.6-2.7L13.6 4.4a1.8 1.8 0 0 0-3.2 0zM12 9.3v4.2${dot(12, 16.8)}`,
  plus: 'M12 5v14M5 12h14',
  more: `${dot(5.5, 12)}${dot(12, 12)}${dot(18.5, 12)}`,
  mic: `${box(9, 3, 6, 11.5, 3)}M5.5 11.5a6.5 6.5 0 0 0 13 0M12 18v3`,
  today: `${box(4, 5, 16, 15.5)}M4 10h16M8 3v4M16 3v4`,
  week: 'M4 6h16M4 12h16M4 18h16',
  arrange: `${box(3.5, 3.5, 7, 9, 1.5)}${box(13.5, 3.5, 7, 5, 1.5)}${box(3.5, 15.5, 7, 5, 1.5)}${box(13.5, 11.5, 7, 9, 1.5)}`,
  blocks: `${box(8.5, 3.5, 7, 7, 1.5)}${box(3.5, 13.5, 7, 7, 1.5)}${box(13.5, 13.5, 7, 7, 1.5)}`,
  pillars: 'M5 20v-7M9.7 20V5M14.3 20v-9.5M19 20V8',
  goals: `${ring(12, 12, 6.5)}M12 2.5V8M12 16v5.5M2.5 12H8M16 12h5.5`,
  review: `M9 5H7.5A2.5 2.5 0 0 0 5 7.5v11A2.5 2.5 0 0 0 7.5 21h9a2.5 2.5 0 0 0 2.5-2.5v-11A2.5 2.5 0 0 0 16.5 5H15${box(9, 3, 6, 4, 1.5)}M8.8 14l2.4 2.4 4.2-4.6`,
  image: `${box(3.5, 4.5, 17, 15)}${ring(8.5, 9.3, 1.4)}M4 17.2l4.6-4 3 2.5 4-4.2 4.7 4.6`,
  blueprint: `${box(3.5, 3.5, 17, 17, 1.5)}M10.5 3.5v6M3.5 13h7v2.5M15.5 13h5M10.5 18.5v2`,
  design: `${ring(12, 6, 2)}M12 2.5V4M11 7.8L6 20.5M13 7.8l5 12.7M5 14.5a11 11 0 0 0 14 0`,
  release: cross,
  clock: `${ring(12, 12, 9)}M12 7v5l3.3 2`,
  chevron: 'M9.5 6l6 6-6 6',
  note: 'M14 3H7.5A2.5 2.5 0 0 0 5 5.5v13A2.5 2.5 0 0 0 7.5 21h9a2.5 2.5 0 0 0 2.5-2.5V8zM14 3v5h5',
  noteEdit: `M18 9.5V8l-5-5H6.5A2.5 2.5 0 0 0 4 5.5v13A2.5 2.5 0 0 0 6.5 21h4M13 3v5h5${pencilBeside}`,
  expand: 'M14 4h6v6M20 4l-6.5 6.5M10 20H4v-6M4 20l6.5-6.5',
  shrink: 'M13.5 4.5v6h6M13.5 10.5L20 4M10.5 19.5v-6h-6M10.5 13.5L4 20',
  spark: star(12, 12, 9),
  filter: 'M3.5 5h17l-6.5 7.7v5L10 20v-7.3z',
  sort: 'M8 19V5M4.5 8.5L8 5l3.5 3.5M16 5v14M12.5 15.5L16 19l3.5-3.5',
  gear: `M10.2 5.3l.4-2.3h2.8l.4 2.3 1.7.7 1.9-1.3 2 2-1.4 1.8.7 1.7 2.3.4v2.8l-2.3.4-.7 1.7 1.4 1.9-2 2-1.9-1.4-1.7.7-.4 2.3h-2.8l-.4-2.3-1.7-.7-1.9 1.4-2-2L6 15.5l-.7-1.7-2.3-.4v-2.8l2.3-.4L6 8.5 4.6 6.7l2-2L8.5 6z${ring(12, 12, 2.8)}`,
  repeat:
    'M17 2.5L20.5 6 17 9.5M20.5 6H8a4.5 4.5 0 0 0-4.5 4.5V12M7 21.5L3.5 18 7 14.5M3.5 18H16a4.5 4.5 0 0 0 4.5-4.5V12',
  sync: 'M20.5 4v5h-5M20.2 9A8.7 8.7 0 1 0 20.6 13.5',
  keys: `${box(2.5, 6, 19, 12)}${dot(6.5, 10.3)}${dot(10.2, 10.3)}${dot(13.8, 10.3)}${dot(17.5, 10.3)}M8 14.2h8`,
  help: `${ring(12, 12, 9)}M9.3 9.5a2.7 2.7 0 0 1 5.4.3c0 1.9-2.7 2.2-2.7 4${dot(12, 16.8)}`,
  search: `${ring(10.5, 10.5, 7)}M15.7 15.7L21 21`,
  link: 'M10 13.5a4.2 4.2 0 0 0 6 .3l3-3a4.2 4.2 0 0 0-6-6l-1.5 1.5M14 10.5a4.2 4.2 0 0 0-6-.3l-3 3a4.2 4.2 0 0 0 6 6l1.5-1.5',
  rows: `M9 6h11M9 12h11M9 18h11${dot(4.5, 6)}${dot(4.5, 12)}${dot(4.5, 18)}`,
  columns: `${box(3.5, 4, 4.5, 16, 1.2)}${box(9.75, 4, 4.5, 9, 1.2)}${box(16, 4, 4.5, 12.5, 1.2)}`,
  swimlanes: `${box(3.5, 4, 17, 6.5, 1.5)}${box(3.5, 13.5, 17, 6.5, 1.5)}M9.2 4v6.5M14.8 4v6.5M9.2 13.5V20M14.8 13.5V20`,
  flag: 'M5.5 21V4M5.5 4.5c4.3-2 8.7 2 13 0v9.5c-4.3 2-8.7-2-13 0',
  heart: 'M12 20.3C6 16.3 3 13 3 9.3A4.7 4.7 0 0 1 12 7a4.7 4.7 0 0 1 9 2.3c0 3.7-3 7-9 11z',
  home: 'M3.5 11L12 3.5l8.5 7.5M5.5 9.5V18A2.5 2.5 0 0 0 8 20.5h8a2.5 2.5 0 0 0 2.5-2.5V9.5M10 20.5V15h4v5.5',
  money:
    'M12 3v18M16.5 8c-.4-1.7-2-2.5-4.5-2.5-2.7 0-4.5 1.1-4.5 3.1 0 4.5 9.3 2.2 9.3 6.8 0 2-2 3.1-4.8 3.1s-4.6-1-5-2.9',
  body: `${ring(12, 5, 2.2)}M5.5 10c4.3 1.2 8.7 1.2 13 0M12 11v4.5M8.5 21l3.5-5.5 3.5 5.5`,
  people: `${ring(9, 8, 3.7)}M2.5 20c.4-3.7 2.9-5.5 6.5-5.5s6.1 1.8 6.5 5.5M15.5 4.5a3.7 3.7 0 0 1 0 7M18 14.9c2 .8 3.2 2.5 3.5 5.1`,
  book: 'M5 18.5v-13A2.5 2.5 0 0 1 7.5 3H19v18H7.5A2.5 2.5 0 0 1 5 18.5 2.5 2.5 0 0 1 7.5 16H19M10.5 3v7l2.3-1.8L15 10V3',
  tool: 'M20.3 7.2a5.3 5.3 0 0 1-7 6.5l-6 6a2.1 2.1 0 0 1-3-3l6-6a5.3 5.3 0 0 1 6.5-7l-3.2 3.2.4 2.7 2.7.4z',
  map: 'M3.5 6.5L9 4l6 2.5L20.5 4v13.5L15 20l-6-2.5L3.5 20zM9 4v13.5M15 6.5V20',
  inbox:
    'M3.5 13.5L6 6.2a2.5 2.5 0 0 1 2.4-1.7h7.2A2.5 2.5 0 0 1 18 6.2l2.5 7.3V17a2.5 2.5 0 0 1-2.5 2.5H6A2.5 2.5 0 0 1 3.5 17zM3.5 13.5h4.7l1.5 2.5h4.6l1.5-2.5h4.7',
  trash:
    'M4 6.5h16M9 6.5V5a1.5 1.5 0 0 1 1.5-1.5h3A1.5 1.5 0 0 1 15 5v1.5M6 6.5l.7 11.7A2.5 2.5 0 0 0 9.2 20.5h5.6a2.5 2.5 0 0 0 2.5-2.3L18 6.5M10 10.5v6M14 10.5v6',
  pencil: 'M4 20l1-4.5L16 4.5a2.3 2.3 0 0 1 3.3 0 2.3 2.3 0 0 1 0 3.3L8.5 19zM13.7 6.8l3.5 3.5',
  vmore: `${dot(12, 5.5)}${dot(12, 12)}${dot(12, 18.5)}`,
  x: cross,
  pin: `M12 21c-4.7-4.7-7-8.3-7-11.3a7 7 0 0 1 14 0c0 3-2.3 6.6-7 11.3z${ring(12, 9.7, 2.5)}`,
  text: 'M4 6h16M4 12h16M4 18h10',
  bolt: 'M13 3L5 13.5h6L10.5 21 19 10.5h-6z',
} as const;

/** The path of the Priority Pin, which is drawn filled. */
export const pinIconPath = 'M16 12V4h1V2H7v2h1v8l-2 2v2h5.2v6h1.6v-6H18v-2l-2-2z';

/** The name of one of the line icons. */
export type IconName = keyof typeof iconPaths;

/** Whether a text names one of the line icons. */
export function isIconName(name: string | null): name is IconName {
  return name !== null && Object.hasOwn(iconPaths, name);
}

/** Creates an SVG element with attributes. */
export function buildSvg<K extends keyof SVGElementTagNameMap>(
  tag: K,
  attributes: Readonly<Record<string, string | number | boolean>>,
): SVGElementTagNameMap[K] {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
  return element;
}

// Cached, because pages show the same few icons hundreds of times, and copying one is much faster than drawing it
// again.
const drawn = new Map<string, SVGSVGElement>();

/** An icon from a path, drawn in the colour of the surrounding text. It is hidden from screen readers. */
export function strokeOutline(path: string, size: number, width: number): SVGSVGElement {
  const key = `${size} ${width} ${path}`;
  let icon = drawn.get(key);
  if (!icon) {
    icon = buildSvg('svg', {
      viewBox: '0 0 24 24',
      width: size,
      height: size,
      fill: 'none',
      stroke: 'currentColor',
      'stroke-width': width,
      'stroke-linecap': 'round',
      'stroke-linejoin': 'round',
      'aria-hidden': true,
    });
    icon.append(buildSvg('path', { d: path }));
    drawn.set(key, icon);
  }
  return icon.cloneNode(true) as SVGSVGElement;
}

/** Draws a path as an icon. */
export function buildIcon(path: string, size = 16): SVGSVGElement {
  return strokeOutline(path, size, 1.75);
}
