/*
 * Checks how splitProposals parts an answer into text and offers, above all when the block is cut
 * off, broken or there twice.
 */
import { expect, test } from 'vitest';
import { splitProposals } from './proposal-block.ts';

const block = (json: string) => `<<<ORVANE${json}ORVANE>>>`;
/**
 * Empty objects are enough, since splitting counts the offers but doesn't look into them.
 */
const offers = (count: number) => JSON.stringify({ propose: Array.from({ length: count }, () => ({})) });

// Text without a block keeps its outer spaces; once an opening mark is found, it is trimmed. Of
// 250 offers 200 remain, and a second block stays in the text.
test.each<[string, string, string, number]>([
  ['no block', ' Hello. ', ' Hello. ', 0],
  ['a block', `Here: ${block(offers(2))} Fine?`, 'Here:  Fine?', 2],
  ['a block of the former name', `Here: <<<VINDLE ${offers(1)}\nVINDLE>>>`, 'Here:', 1],
  ['more than can be offered', block(offers(250)), '', 200],
  ['a block that never ends', ' Here: <<<ORVANE{"propose":[{}]', 'Here:', 0],
  ['an end before the beginning', 'ORVANE>>> a <<<ORVANE b', 'ORVANE>>> a', 0],
  ['broken JSON', `Here: ${block('{"propose":[')}`, 'Here:', 0],
  ['JSON that offers nothing', `Here: ${block('null')}`, 'Here:', 0],
  ['an offer that is no list', `Here: ${block('{"propose":{"length":3}}')}`, 'Here:', 0],
  ['two blocks', `a ${block(offers(1))} b ${block('x')}`, `a  b ${block('x')}`, 1],
])('an answer with %s', (_, body, text, offered) => {
  const split = splitProposals(body);
  expect([split.text, split.raw.length]).toEqual([text, offered]);
});
