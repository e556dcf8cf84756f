import {
  CoreSitePluginsContentAnswer,
  CoreSitePluginsContentParams,
  CoreSitePluginsListAnswer,
  GET_PLUGIN_CONTENT,
  GET_SITE_PLUGINS,
} from '../../src/core/siteplugins/site-functions';
import { CallContext, Refusal, Sent, UserFunctions } from '../call';
import { PLUGINS } from '../school/plugins';
import type { SchoolPlugin } from '../school/plugins/plugin';
import type { SiteState } from '../state';

export const PLUGIN_FUNCTIONS: UserFunctions = {
  ...Object.assign({}, ...PLUGINS.map(({ functions }) => functions)),
  [GET_SITE_PLUGINS]: (_params, { state, root }): CoreSitePluginsListAnswer => ({
    plugins: getPlugins(state).map(plugin => ({
      component: plugin.component,
      addon: plugin.addon,
      handlers: JSON.stringify(describeHandlers(plugin, root)),
      lang: JSON.stringify(plugin.lang ?? {}),
    })),
    warnings: [],
  }),
  [GET_PLUGIN_CONTENT]: (
    { component, method, args }: Sent<CoreSitePluginsContentParams>,
    context,
  ): CoreSitePluginsContentAnswer => {
    const content = getPlugins(context.state).find(plugin => plugin.component === component)?.contents?.[
      method
    ];
    if (!content) {
      throw new Refusal('nocontent', `There is no ${method} in ${component}.`);
    }
    const { html, javascript, otherdata, files, restrict } = content(
      Object.fromEntries((args ?? []).map(({ name, value }) => [name, value])),
      context,
    );

    return {
      templates: html ? [{ id: 'main', html }] : [],
      javascript: javascript ?? '',
      otherdata: Object.entries(otherdata ?? {}).map(([name, value]) => ({
        name,
        value: typeof value === 'object' ? JSON.stringify(value) : String(value),
      })),
      files: files ?? [],
      restrict: restrict ?? null,
    };
  },
};

/** Whether a function belongs to a plugin that the site doesn't have. */
export function isOfMissingPlugin(name: string, { state }: CallContext): boolean {
  return (
    name in PLUGIN_FUNCTIONS &&
    !(getPlugins(state).length && [GET_SITE_PLUGINS, GET_PLUGIN_CONTENT].includes(name)) &&
    !getPlugins(state).some(({ functions }) => functions && name in functions)
  );
}

/** Adds the activities and formats of the site's plugins to courses. */
export function installPlugins(state: SiteState): void {
  for (const { component, modules = [], styles, formatOf } of getPlugins(state)) {
    if (styles && !state.files.list(styleFolder(component)).length) {
      state.files.add(styleFolder(component), {
        filename: 'styles.css',
        type: 'text/css',
        content: Buffer.from(styles),
      });
    }
    const formatted = state.courses.find(({ id }) => id === formatOf);
    if (formatted) {
      formatted.format = component.replace('format_', '');
    }
    for (const { course, section, module } of modules) {
      if (!state.findModule(module.cmid)) {
        state.courses
          .find(({ id }) => id === course)
          ?.sections.find(({ id }) => id === section)
          ?.modules.push(structuredClone(module));
      }
    }
  }
}

export function getPlugins({ controls }: SiteState): SchoolPlugin[] {
  return PLUGINS.filter(({ addon }) => controls.plugins.includes(addon) || controls.plugins.includes('all'));
}

function describeHandlers({ component, handlers, styles }: SchoolPlugin, root: string): object {
  const [[firstName, first], ...others] = Object.entries(handlers);
  const stylesheet = styles && {
    url: `${root}/pluginfile.php${styleFolder(component)}/styles.css`,
    version: 1,
  };

  return Object.fromEntries([[firstName, { ...first, ...(stylesheet && { stylesheet }) }], ...others]);
}

function styleFolder(component: string): string {
  return `/1/${component}/styles/0`;
}
