// The script that pages load as Google's sign-in script. It has only the part that gives access tokens.
{
  const place = document.currentScript instanceof HTMLScriptElement ? document.currentScript.src : '';

  /**
   * @typedef {{ client_id: string, scope: string, callback: (answer: object) => void,
   *   error_callback?: (error: Error & { type: string }) => void }} Settings
   */

  const oauth2 = {
    /** @param {Settings} settings */
    initTokenClient: (settings) => ({
      /** @param {{ prompt?: string }} [asked] */
      requestAccessToken: ({ prompt = 'select_account' } = {}) => {
        const { client_id, scope, callback } = settings;
        const address = `${place}/consent?${new URLSearchParams({ client_id, scope, prompt })}`;
        const popup = window.open(address, 'google-sign-in', 'width=500,height=600');
        /** @param {string} type @param {string} text */
        const fail = (type, text) => settings.error_callback?.(Object.assign(new Error(text), { type }));
        if (!popup) return fail('popup_failed_to_open', `Failed to open popup window on url: ${address}`);

        /** @param {MessageEvent} message */
        const hear = ({ source, origin, data }) => {
          if (source !== popup || origin !== new URL(place).origin || data?.type !== 'google-sign-in') return;
          end();
          popup.close();
          callback(data.answer);
        };
        const end = () => {
          clearInterval(look);
          removeEventListener('message', hear);
        };
        const look = setInterval(() => {
          if (!popup.closed) return;
          end();
          fail('popup_closed', 'Popup window closed');
        }, 300);
        addEventListener('message', hear);
      },
    }),

    /** @param {string} token @param {(answer: object) => void} [done] */
    revoke: async (token, done) => {
      const answer = await fetch(`${place}/revoke`, { method: 'POST', body: new URLSearchParams({ token }) });
      done?.({ successful: answer.ok });
    },
  };
  Object.assign(window, { google: { accounts: { oauth2 } } });
}
