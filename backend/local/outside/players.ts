/*
 * Answers the embed addresses of three media services with one and the same page, whatever video
 * or piece of music is asked for.
 */
import type { Answer, Routes } from '../exchange.ts';

/**
 * Nothing is played: the button only switches its own text between Play and Playing.
 */
const page = `<!doctype html>
<html lang="en">
<title>A player</title>
<style>
  body { align-items: center; background: #16202c; color: #fff; display: flex; font: 16px system-ui; height: 100vh;
    justify-content: center; margin: 0 }
  button { background: #fff; border: 0; border-radius: 99px; font: inherit; padding: 12px 24px }
</style>
<button onclick="this.textContent = this.textContent === 'Play' ? 'Playing' : 'Play'">Play</button>
`;

const player = (): Answer => ({ status: 200, headers: { 'content-type': 'text/html' }, body: page });

/** The content of the frames for videos and music. */
export const playerRoutes: Routes = {
  'GET /outside/youtube/embed/:': player,
  'GET /outside/vimeo/video/:': player,
  'GET /outside/spotify/embed/:/:': player,
};
