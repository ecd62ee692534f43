import { beforeEach, describe } from 'vitest';
import { testRepository } from '#kit/repository-cases.ts';
import { MemoryRepository } from './repository.ts';

describe('in memory', () => {
  let repository = new MemoryRepository();
  beforeEach(() => {
    repository = new MemoryRepository();
  });
  testRepository(
    () => repository,
    async (text) => {
      repository = new MemoryRepository(text);
    },
  );
});
