import { hasServerPart, mcpAddress } from '#foundation/server-address.ts';
import { aiAppLevelNames } from '#plan/assistant/ai-app-access.ts';
import type { HelpArticle } from './help-text.ts';

const address = `\`${mcpAddress()}\``;

/** The last step is the same in all AI apps. */
const consentStep =
  'Orvane opens and asks you. Sign in if it wants you to, check the name at the top, choose what the app can do, and press **Connect**. You are then taken back.';

const tryIt = (app: string) => `Try it: ask ${app} “What is on today in Orvane?”`;

const menusNote =
  'AI apps rename their menus now and then. If something is not where this says, look for **Connectors**, **Apps** or **Integrations**.';

const numbered = (steps: readonly string[]) => steps.map((step) => `1. ${step}`).join('\n');

/** The article about connecting an AI app: what it requires, the steps, and how to use it in a chat. */
function guide(
  app: string,
  needs: string,
  steps: readonly string[],
  after: readonly string[] = [],
): HelpArticle {
  const text = [needs, numbered([...steps, consentStep]), ...after, tryIt(app), menusNote].join('\n\n');
  return { id: `connect-${app.toLowerCase()}`, title: `Connect ${app}`, text };
}

/** The articles about connecting each AI app. */
export const aiAppGuides: readonly HelpArticle[] = [
  guide(
    'Claude',
    'Claude takes Orvane as a custom connector. Add it on the web or on a computer; your phone has it from then on.',
    [
      'In Claude, open **Settings › Connectors**.',
      'Press **Add custom connector**.',
      `Name it **Orvane**, give it the address ${address}, and press **Add**.`,
      'Press **Connect** beside it.',
    ],
    ['If Claude doesn’t find your plan in a chat, press **+** under the message and switch **Orvane** on.'],
  ),
  guide(
    'ChatGPT',
    'ChatGPT takes Orvane as an app of your own. That needs a paid plan, and its developer mode.',
    [
      'In ChatGPT on the web, open **Settings › Apps**, then **Advanced settings**, and turn on **Developer mode**.',
      'Go back to **Apps** and press **Create**.',
      `Name it **Orvane**, give it the address ${address}, choose **OAuth**, and press **Create**.`,
    ],
    ['In a chat, press **+** under the message and choose **Orvane**.'],
  ),
  guide(
    'Gemini',
    'Gemini needs a plan in which you can add connectors of your own. Without one, connect [Gemini in the terminal](#start?q=connect-terminal).',
    [
      'In Gemini on the web, open **Settings › Connected apps**.',
      'Choose to add a connector of your own.',
      `Name it **Orvane**, and give it the address ${address}.`,
    ],
    ['In a chat, write **@Orvane** if Gemini doesn’t look there by itself.'],
  ),
  guide(
    'Grok',
    'Grok takes Orvane as a custom connector. Add it on the web; your phone has it from then on.',
    [
      'In Grok, open **Settings › Connectors**.',
      'Press **New connector** and choose **Custom**.',
      `Name it **Orvane**, and give it the address ${address}.`,
    ],
  ),
  guide(
    'Muse',
    'Muse adds a connector when you ask it to. It needs nothing else.',
    [
      `Send Muse this message: “Connect to the MCP server Orvane at ${address}. The transport is HTTP, and the sign-in is OAuth.”`,
      'Press the link that Muse answers with.',
    ],
    ['At the end, open the connector in the settings of Muse and set it to **Read only**.'],
  ),
  {
    id: 'connect-terminal',
    title: 'Connect Claude Code or another terminal agent',
    text: [
      'For Claude Code, type this line into a terminal:',
      `\`claude mcp add --transport http orvane ${mcpAddress()}\``,
      'Then start Claude Code:',
      numbered(['Type `/mcp`.', 'Pick **orvane**, and choose to sign in.', consentStep]),
      `Other agents, like Cursor, Codex, Gemini CLI and VS Code, take Orvane as well. Add a remote MCP server at the address ${address}, with streamable HTTP as transport and OAuth as sign-in.`,
    ].join('\n\n'),
  },
];

const levelNames = (['read', 'create', 'write'] as const).map((level) => `**${aiAppLevelNames.get(level)}**`);

/** The article about connecting AI apps in general, with links to the others. */
export const connectAiArticle: HelpArticle = {
  id: 'connect-ai',
  title: 'Connect an AI app',
  isOffered: () => hasServerPart('oauth'),
  text: `
    Ask the AI app that you use anyway about your plan: what is on today, what you have put off, how a goal comes along.
    If you let it, it also adds tasks, moves them and marks them done.

    You choose how far it goes: ${levelNames.join(', ')}. An AI app never deletes anything.

    The app asks for an address. It is ${address}

    Steps for each app:

    ${aiAppGuides.map(({ id, title }) => `- [${title}](#start?q=${id})`).join('\n')}

    AI apps see your tasks, habits, notes, goals and pillars, and the events that are only in Orvane. They never see your
    Google Calendar, nor what you have made private.

    [Global Settings › Connections › AI apps](#settings?q=connections) shows what is connected and what it has changed.
    There you can undo a change, choose a level for each area, or press **Disconnect**.

    To give an AI app tasks of its own, add it under [Custom assignees](#settings?q=assignees), assign them to it, and ask
    it to do what is assigned to that name.`,
};
