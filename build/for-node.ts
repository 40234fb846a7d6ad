import type { EnvironmentOptions } from 'vite';

interface NodePrograms {
  /** The programs' first files, by name. */
  readonly input: Readonly<Record<string, string>>;
  readonly outDir: string;
  /** Packages that stay packages. */
  readonly external?: string[];
  readonly sourcemap?: boolean;
}

/** One file is read faster than hundreds, and a build for people has almost no packages beside it. */
export const forNode = ({ input, outDir, external = [], sourcemap = true }: NodePrograms): EnvironmentOptions => ({
  consumer: 'server',
  resolve: { noExternal: true, external },
  build: {
    outDir,
    emptyOutDir: true,
    target: 'node20',
    sourcemap,
    minify: false,
    rolldownOptions: { input, output: { entryFileNames: '[name].js' } },
  },
});
