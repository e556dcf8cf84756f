import type { AddonModWorkshopAssessmentFormData } from '../records';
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
