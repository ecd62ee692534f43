import { gzipSync } from 'node:zlib';
import type { Plugin, Rolldown } from 'vite';

/**
 * How much may be loaded before something can be used, in compressed bytes. Anything beyond that should be loaded
 * later, see `src/foundation/ahead-of-use.ts`.
 */
const mostBytes = {
  'the sign-in card stands': 40_000,
  'the application is there': 450_000,
};

type Bundle = Rolldown.OutputBundle;

/** The files that a chunk needs, including itself. */
function filesOf(chunk: Rolldown.OutputChunk, bundle: Bundle, found = new Set<string>()): Set<string> {
  if (found.has(chunk.fileName)) return found;
  found.add(chunk.fileName);
  for (const style of chunk.viteMetadata?.importedCss ?? []) found.add(style);
  for (const name of chunk.imports) {
    const imported = bundle[name];
    if (imported?.type === 'chunk') filesOf(imported, bundle, found);
  }
  return found;
}

/** The files of the entry, which draws the sign-in card, and the further files that the whole application needs. */
function firstFiles(bundle: Bundle): { entry: Set<string>; application: Set<string> } {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
  const withModule = (path: string) => {
    const found = chunks.find(({ moduleIds }) => moduleIds.some((id) => id.endsWith(path)));
    if (!found) throw new Error(`${path} is in no file.`);
    return filesOf(found, bundle);
  };
  const entry = withModule('/src/main.ts');
  const application = [...withModule('/src/application.ts')].filter((name) => !entry.has(name));
  return { entry, application: new Set(application) };
}

function sentBytes(names: Iterable<string>, bundle: Bundle): number {
  const sizes = [...names].map((name) => {
    const file = bundle[name];
    return gzipSync(file?.type === 'chunk' ? file.code : (file?.source ?? '')).length;
  });
  return sizes.reduce((one, other) => one + other, 0);
}

/**
 * Lists the application's files in the page, where the start script finds them if it needs all of them at once. The
 * build fails if too much has to be loaded first.
 */
export function firstFilesInPage(): Plugin {
  return {
    name: 'first-files',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(page, { bundle = {} }) {
        const { application } = firstFiles(bundle);
        const links = [...application].map((name) => {
          const kind = name.endsWith('.css') ? 'rel="preload" as="style"' : 'rel="modulepreload"';
          return `<link ${kind} crossorigin href="/${name}">`;
        });
        return page.replace('<template id="application-files">', (place) => place + links.join(''));
      },
    },
    generateBundle(_, bundle) {
      const { entry, application } = firstFiles(bundle);
      const come = {
        'the sign-in card stands': sentBytes(entry, bundle),
        'the application is there': sentBytes([...entry, ...application], bundle),
      };
      for (const [when, most] of Object.entries(mostBytes)) {
        const bytes = come[when as keyof typeof come];
        if (bytes > most) this.error(`${bytes} bytes come before ${when}, and at most ${most} may.`);
      }
    },
  };
}
