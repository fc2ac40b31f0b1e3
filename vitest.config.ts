import { configDefaults, defineConfig } from 'vitest/config'

const exclude = [...configDefaults.exclude, '**/dist/**', '**/renderer-dist/**']

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['**/*.test.{ts,tsx}'],
          exclude: [...exclude, 'e2e/**'],
          environment: 'node',
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          exclude,
          globalSetup: 'e2e/build-once.ts',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          // Pictures are drawn on demand; on a slow machine that takes seconds.
          expect: { poll: { timeout: 20_000 } },
          // Each file runs a browser of its own; the quick tests come first and have the machine.
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
