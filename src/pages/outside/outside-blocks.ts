// Blocks that show what comes from outside. They load ahead of their use.
import './music.ts';
import './news.ts';
import './video.ts';
import './weather.ts';
import './website.ts';
