import { beforeEach, describe } from 'vitest';
import { MemoryRepository } from '#kit/memory-repository.ts';
import { testRepository } from '#kit/repository-cases.ts';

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
