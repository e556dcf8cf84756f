import { escapeHTML } from '@providers/utils/text/escape';
import { removeUrlParams } from '@providers/utils/url/rewrite';
import type { AddonModLtiParameter } from '../site-functions';

/** The parameter with the text of the submit button, which isn't needed. */
const SUBMIT = 'ext_submit';

/** The parameter with the address to which the tool sends its user back. */
const RETURN_ADDRESS = 'launch_presentation_return_url';

/** Returns a page that sends the parameters to the tool when it is opened. */
export function makeLauncherPage(url: string, parameters: AddonModLtiParameter[]): string {
  const inputs = parameters.map(({ name, value }) =>
    name === SUBMIT
      ? `    <input type="submit" value="${escapeHTML(value)}"/>\n`
      : `    <input type="hidden" name="${escapeHTML(name)}" value="${escapeHTML(value)}"/>\n`,
  );

  // Don't call `form.submit()`: a parameter with the name "submit" would replace it.
  return `<form action="${escapeHTML(url)}" name="ltiLaunchForm" method="post" encType="application/x-www-form-urlencoded">
${inputs.join('')}</form>
<script>
    window.onload = function() {
        HTMLFormElement.prototype.submit.call(document.forms.ltiLaunchForm);
    };
</script>
`;
}

/** Sends the parameters from an empty window, without writing a file. */
export function postFromWindow(page: Window, url: string, parameters: AddonModLtiParameter[]): void {
  const { document: content } = page;
  const form = content.createElement('form');
  form.method = 'post';
  form.action = url;
  for (const { name, value } of parameters.filter(parameter => parameter.name !== SUBMIT)) {
    const input = content.createElement('input');
    input.type = 'hidden';
    input.name = name;
    input.value = value;
    form.append(input);
  }
  content.body.append(form);
  // The tool must not have access to the app's window.
  page.opener = null;
  HTMLFormElement.prototype.submit.call(form);
}

/**
 * Returns the message with which a tool sends its user back to the site, or an empty text without one. Returns undefined
 * for other addresses.
 */
export function readReturn(
  address: string | undefined,
  parameters: AddonModLtiParameter[],
): string | undefined {
  const back = parameters.find(({ name }) => name === RETURN_ADDRESS)?.value;
  if (!address || !back || removeUrlParams(address) !== removeUrlParams(back)) {
    return undefined;
  }
  const { searchParams } = new URL(address);

  return searchParams.get('lti_errormsg') ?? searchParams.get('lti_msg') ?? '';
}
