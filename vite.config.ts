import { defineConfig, loadEnv } from 'vite';
import { siteConfig } from './scripts/site.ts';

export default defineConfig(({ mode }) => siteConfig('.data', loadEnv(mode, import.meta.dirname, 'ORVANE_')));
