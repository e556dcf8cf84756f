import type { AddonModWorkshopAssessmentFormData, AddonModWorkshopAssessmentInput } from '../records';
import type { AddonModWorkshopFormAnswer, AddonModWorkshopFormValue } from '../site-functions';

/** Stands in names between what a value is and the index of its dimension. */
const INDEX = '__idx_';

/** The name under which a value of a dimension travels. */
export function getFieldName(name: string, index: number): `${string}__idx_${number}` {
  return `${name}${INDEX}${index}`;
}

/** Gathers the values of a form by their dimensions. */
export function parseForm({
  fields,
  current,
  dimenssionscount,
  dimensionsinfo,
}: AddonModWorkshopFormAnswer): AddonModWorkshopAssessmentFormData {
  return { fields: gather(fields), current: gather(current), dimenssionscount, dimensionsinfo };
}

/** The form with what was put into it on the device. Sites give texts, and so does this: a grade of 0 is one then. */
export function applyInput(
  form: AddonModWorkshopAssessmentFormData,
  input: AddonModWorkshopAssessmentInput,
): AddonModWorkshopAssessmentFormData {
  const given = Object.entries(input).flatMap(([name, value]) =>
    name.includes(INDEX) ? { name, value: String(value) } : [],
  );
  const current = gather(given).map((values, index) => {
    // An emptied comment isn't sent.
    const { gradeid } = form.current[index] ?? {};

    return { gradeid, ...values };
  });

  return { ...form, current };
}

/** Names the grades that the site has by now. Without that, it would take those of somebody's second version for further ones. */
export function nameGrades<Input extends object>(
  input: Input,
  { current }: AddonModWorkshopAssessmentFormData,
): Input {
  const ids = Object.keys(input).flatMap(name => {
    const [key, index] = name.split(INDEX);
    const id = key === 'gradeid' && current[Number(index)]?.gradeid;

    return id ? [[name, id]] : [];
  });

  return { ...input, ...Object.fromEntries(ids) };
}

/** Values with a second index belong to a part of the dimension: those lie in its list `fields`. */
function gather(values: AddonModWorkshopFormValue[]): Record<string, unknown>[] {
  const dimensions: (Record<string, unknown> & { fields?: Record<string, unknown>[] })[] = [];
  for (const { name, value } of values) {
    const [key, index, part] = name.split(INDEX);
    const dimension = (dimensions[Number(index)] ??= {});
    const owner = part === undefined ? dimension : ((dimension.fields ??= [])[Number(part)] ??= {});
    owner[key] = value;
  }

  return dimensions;
}
