import { SignupProfileField } from '../site-functions';

export interface CoreLoginSignupCategory {
  id?: number;
  name?: string;
  fields: SignupProfileField[];
}

/** The profile fields for new users, by category. The categories are sorted by id. */
export function formatProfileFieldsForSignup(fields: SignupProfileField[] = []): CoreLoginSignupCategory[] {
  // JavaScript sorts integer keys of an object in ascending order.
  const categories: Record<string, CoreLoginSignupCategory> = {};
  for (const field of fields.filter(item => item.signup)) {
    const key = String(field.categoryid);
    categories[key] ??= { id: field.categoryid, name: field.categoryname, fields: [] };
    categories[key].fields.push(field);
  }

  return Object.values(categories);
}
