import { defineConfig } from 'vite';
import { siteConfig } from './scripts/site.ts';

export default defineConfig(siteConfig('.data'));
