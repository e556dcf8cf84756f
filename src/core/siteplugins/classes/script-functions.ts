import type { CoreSitePluginsInitResult } from '../types';

type ScriptFunction = (...args: any[]) => any;

/** The function with this name that a plugin's init script has returned. It is called as the script's own. */
export function getScriptFunction(
  { scriptResult }: CoreSitePluginsInitResult,
  name: string,
): ScriptFunction | undefined {
  const method = (scriptResult as Record<string, unknown> | null | undefined)?.[name];

  return typeof method === 'function' ? method.bind(scriptResult) : undefined;
}

export function hasScriptFunctions(initResult: CoreSitePluginsInitResult, names: readonly string[]): boolean {
  return names.every(name => getScriptFunction(initResult, name));
}

/** Has the plugin's script answer what a registry asks of a handler. What it doesn't answer is left as it is. */
export function useScriptFunctions(
  handler: object,
  initResult: CoreSitePluginsInitResult,
  names: readonly string[],
): void {
  for (const name of names) {
    const method = getScriptFunction(initResult, name);
    if (method) {
      Object.assign(handler, { [name]: method });
    }
  }
}
