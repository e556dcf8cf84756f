import { build } from 'esbuild';

/** Builds a script that runs in a page before the app's first one. */
export async function buildPageScript(entryPoint: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [entryPoint],
    bundle: true,
    format: 'iife',
    target: 'es2022',
    tsconfig: 'tsconfig.json',
    write: false,
  });

  return outputFiles[0].text;
}
