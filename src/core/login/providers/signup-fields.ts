import { SignupProfileField } from '../site-functions';

export interface CoreLoginSignupCategory {
  id?: number;
  name?: string;
  fields: SignupProfileField[];
}

/** The profile fields that a new user fills in, by category. The categories are in the order of their ids. */
export function formatProfileFieldsForSignup(fields: SignupProfileField[] = []): CoreLoginSignupCategory[] {
  // The keys of a record that are whole numbers come first, in ascending order.
  const categories: Record<string, CoreLoginSignupCategory> = {};
  for (const field of fields.filter(item => item.signup)) {
    const key = String(field.categoryid);
    categories[key] ??= { id: field.categoryid, name: field.categoryname, fields: [] };
    categories[key].fields.push(field);
  }

  return Object.values(categories);
}
