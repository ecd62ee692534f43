// Runs in the head, before anything is drawn. It renames the storage keys of an earlier version, and applies the last
// theme, so that a page opened at night doesn't start with a white flash. If somebody is signed in, it also starts
// loading the whole application at once. If the page's own script can't be loaded, it loads the page again.
(() => {
  const oldPrefix = 'vindle.';
  const newPrefix = 'orvane.';

  function moveKeys(storage) {
    const keys = Array.from({ length: storage.length }, (_, i) => storage.key(i));
    for (const oldKey of keys) {
      if (!oldKey?.startsWith(oldPrefix)) continue;
      const newKey = newPrefix + oldKey.slice(oldPrefix.length);
      const value = storage.getItem(oldKey);
      const isTaken = storage.getItem(newKey) !== null;
      // The old key is removed first, because a full storage has no space for both.
      storage.removeItem(oldKey);
      if (isTaken || value === null) continue;
      try {
        storage.setItem(newKey, value);
      } catch {
        storage.setItem(oldKey, value);
      }
    }
  }

  for (const name of ['localStorage', 'sessionStorage']) {
    try {
      moveKeys(window[name]);
    } catch {
      // Without access to the storage, there is nothing to rename.
    }
  }

  let theme = 'draft';
  let isSignedIn = location.hash.includes('access_token');
  try {
    isSignedIn ||= localStorage.getItem('orvane.session.v1') !== null;
    theme = localStorage.getItem('orvane.theme') || theme;
  } catch {
    // Without access to the storage, the page starts with the Light theme.
  }
  const files = document.getElementById('application-files');
  if (isSignedIn && files) document.head.append(files.content.cloneNode(true));

  // Without the first script, the page would stay empty. It is missing if the connection has failed, or if a newer
  // build has just replaced this one on the server.
  const loadAgain = ({ target }) => {
    if (!(target instanceof HTMLScriptElement) || target.type !== 'module') return;
    const isFirstTry = performance.getEntriesByType('navigation')[0]?.type !== 'reload';
    setTimeout(() => location.reload(), isFirstTry ? 500 : 4_000);
  };
  addEventListener('error', loadAgain, true);

  const darkPapers = { black: '#06080b', blueprint: '#0a1f3a' };
  const root = document.documentElement;
  root.dataset.theme = theme;
  root.style.colorScheme = Object.hasOwn(darkPapers, theme) ? 'dark' : 'light';
  root.style.background = Object.hasOwn(darkPapers, theme) ? darkPapers[theme] : '#f6f8fb';
})();
