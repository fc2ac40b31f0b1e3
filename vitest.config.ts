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
          // A file's first test may load the graphics library and a 10 MB font on a busy machine.
          testTimeout: 30_000,
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          exclude,
          globalSetup: 'e2e/support/global-setup.ts',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          // The local service renders images on demand, which takes seconds on a slow machine.
          expect: { poll: { timeout: 20_000 } },
          // Each file runs its own browser. Unit tests run first, so that they don't compete for
          // the CPU.
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
