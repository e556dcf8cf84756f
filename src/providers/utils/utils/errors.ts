/** States of the login or of the site: the same request may succeed once they are over. */
const PASSING_CODES = new Set([
  'invalidtoken',
  'userdeleted',
  'upgraderunning',
  'forcepasswordchangenotice',
  'usernotfullysetup',
  'sitepolicynotagreed',
  'sitemaintenance',
]);

/** Whether the site itself refused the request, so that sending it again will not help. */
export function isWebServiceError(error: any): boolean {
  if (error?.warningcode !== undefined) {
    return true;
  }
  if (error?.errorcode === undefined || PASSING_CODES.has(error.errorcode)) {
    return false;
  }

  return error.errorcode !== 'accessexception' || !error.message?.includes('Invalid token - token expired');
}

/** For what somebody may not see, and can do without. Fails with any other failure. */
export function ignoreRefusal(error: unknown): undefined {
  if (!isWebServiceError(error)) {
    throw error;
  }
}

/** Whether a site grants a request. Fails when it couldn't be asked: that may change any moment. */
export function isGranted(request: Promise<unknown>): Promise<boolean> {
  return request.then(
    () => true,
    error => ignoreRefusal(error) ?? false,
  );
}

/** For a part of an answer that has to be there. Fails without a message. */
export function orFail<T>(part: T | null | undefined): T {
  if (part === undefined || part === null) {
    throw null;
  }

  return part;
}
