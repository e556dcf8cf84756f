import { escapeHTML } from '@providers/utils/text/escape';
import type { AddonModLtiParameter } from '../site-functions';

/** The parameter that only names the button of the launcher's page. */
const SUBMIT = 'ext_submit';

/** A page that posts the parameters to the tool as soon as it is opened. */
export function makeLauncherPage(url: string, parameters: AddonModLtiParameter[]): string {
  const inputs = parameters.map(({ name, value }) =>
    name === SUBMIT
      ? `    <input type="submit" value="${escapeHTML(value)}"/>\n`
      : `    <input type="hidden" name="${escapeHTML(name)}" value="${escapeHTML(value)}"/>\n`,
  );

  // A parameter called "submit" would hide the form's own function.
  return `<form action="${escapeHTML(url)}" name="ltiLaunchForm" method="post" encType="application/x-www-form-urlencoded">
${inputs.join('')}</form>
<script>
    window.onload = function() {
        HTMLFormElement.prototype.submit.call(document.forms.ltiLaunchForm);
    };
</script>
`;
}

/** Does the same from an empty window, so that nothing is written to the device. */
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
  // The tool must not reach the app's own window.
  page.opener = null;
  HTMLFormElement.prototype.submit.call(form);
}
