/*
 * Works out which versions of the application the person can switch to, and builds a button with a
 * menu of them. The build, the host and the account's email decide which entries are offered and
 * which are current, and the weightiest current one gives the button its text and class. Choosing
 * an entry opens another address in a new tab or, for Live and Test, can flip the experimental
 * setting in the store.
 */
import { isAdminEmail } from '#cloud/account/account-access.ts';
import {
  buildConfig,
  demoLink,
  experimentsAllowed,
  isDemoHost,
  isDevBuild,
  isNewUserDemo,
} from '#foundation/build-settings.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { openRowMenu } from '#foundation/ui/row-menu.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import type { ShellCore } from '#shell/shell-core.ts';

interface Environment {
  readonly id: string;
  readonly label: string;
  readonly isCurrent: boolean;
  readonly opensTab: boolean;
  readonly run: () => void;
}

function openTab(address: string): void {
  window.open(address, '_blank', 'noopener');
}

function flipTestFeatures(shell: ShellCore): void {
  const { store, current, query } = shell;
  store.updateSettings({ experimental: !experimentalOn(store.data) });
  // The flip can make the current page unavailable, so the person is then sent to Today. If Today
  // is already the current page, its query is kept.
  if (!shell.allowed(current)) shell.go('today', current === 'today' ? query : '');
}

/** The versions of the application that the signed-in person can use. For most people, this is only the live one. */
function environments(shell: ShellCore): Environment[] {
  const email = (shell.sync?.email ?? '').toLowerCase();
  const isAdmin = isAdminEmail(email);
  const isNew = isNewUserDemo();
  const isDemo = isDemoHost() && !isNew;
  // A development build on a demo host doesn't count as Dev.
  const isDev = isDevBuild() && !isDemoHost();
  const isInsider = isDev || buildConfig.testerEmails.includes(email);
  const isLive = !isDev && !isDemo && !isNew;
  const isTesting = experimentalOn(shell.store.data);
  const flip = () => flipTestFeatures(shell);
  // Keeps the place when Live or Dev opens: at #tasks this is /#tasks, which is added to the other
  // origin.
  const here = `/${location.hash}`;

  const all: (Environment & { isOffered: boolean })[] = [
    {
      id: 'live',
      label: 'Live',
      isOffered: isLive || isInsider,
      isCurrent: isLive && !isTesting,
      opensTab: !isLive,
      // On the live version, this only turns the test features off, and does nothing if they are
      // off already.
      run: () => {
        if (!isLive) openTab(buildConfig.appOrigin + here);
        else if (isTesting) flip();
      },
    },
    {
      id: 'test',
      label: 'Test',
      isOffered: experimentsAllowed() && !isDemo && !isNew,
      isCurrent: isTesting,
      opensTab: false,
      // On the live version, this only turns the features on, because Live turns them off.
      // Elsewhere Live opens a tab, so Test has to work in both directions.
      run: () => {
        if (!isLive || !isTesting) flip();
      },
    },
    {
      id: 'dev',
      label: 'Dev',
      isOffered: isInsider,
      isCurrent: isDev,
      opensTab: !isDev,
      run: () => openTab(buildConfig.devOrigin + here),
    },
    {
      id: 'demo',
      label: 'Demo',
      isOffered: isAdmin || isDemo,
      isCurrent: isDemo,
      opensTab: !isDemo,
      run: () => openTab(demoLink()),
    },
    {
      id: 'admin',
      label: 'Admin',
      isOffered: isAdmin,
      isCurrent: false,
      opensTab: true,
      run: () => openTab(`${location.origin}${location.pathname}#admin`),
    },
    {
      id: 'new',
      label: 'New',
      isOffered: isAdmin || isNew,
      isCurrent: isNew,
      opensTab: !isNew,
      run: () => openTab(demoLink(true)),
    },
  ];
  return all.filter(({ isOffered }) => isOffered);
}

// If several are current, the first of these is shown.
const byWeight = ['new', 'demo', 'dev', 'test', 'live'];

/**
 * The button with which developers and testers switch between versions of the application. Undefined for everybody
 * else.
 */
export function buildEnvironmentSwitch(shell: ShellCore): HTMLButtonElement | undefined {
  const offered = environments(shell);
  if (offered.length < 2) return undefined;
  // Test can be current together with another entry: a development build with the test features on
  // shows DEV, because dev comes before test. The fallback applies if no offered entry is current,
  // such as when the features are on but Test isn't offered.
  const current = byWeight.find((id) => offered.some((each) => each.id === id && each.isCurrent)) ?? 'live';
  // The entries were worked out when the button was built, so the menu shows the state of that
  // moment.
  const button = makeButton(
    `rail-btn rail-env is-${current}`,
    () =>
      openRowMenu({
        anchor: button,
        items: offered.map(({ label, isCurrent, opensTab, run }) => ({
          label,
          hint: opensTab ? 'opens in a new tab' : undefined,
          on: isCurrent,
          run,
        })),
      }),
    current.toUpperCase(),
  );
  button.title = 'Switch between Live, Test, Dev and more';
  button.ariaHasPopup = 'menu';
  return button;
}
