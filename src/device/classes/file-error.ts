import type { CoreFileError } from '../devices/file';

export const CoreFileErrorCode = {
  NOT_FOUND_ERR: 1,
  SECURITY_ERR: 2,
  ABORT_ERR: 3,
  NOT_READABLE_ERR: 4,
  ENCODING_ERR: 5,
  NO_MODIFICATION_ALLOWED_ERR: 6,
  INVALID_STATE_ERR: 7,
  SYNTAX_ERR: 8,
  INVALID_MODIFICATION_ERR: 9,
  QUOTA_EXCEEDED_ERR: 10,
  TYPE_MISMATCH_ERR: 11,
  PATH_EXISTS_ERR: 12,
  WRONG_ENTRY_TYPE: 13,
} as const;

/** The names that browsers and desktop programs use for these errors. */
const codes: Record<string, number> = {
  NotFoundError: CoreFileErrorCode.NOT_FOUND_ERR,
  ENOENT: CoreFileErrorCode.NOT_FOUND_ERR,
  SecurityError: CoreFileErrorCode.SECURITY_ERR,
  NotAllowedError: CoreFileErrorCode.SECURITY_ERR,
  EACCES: CoreFileErrorCode.SECURITY_ERR,
  EPERM: CoreFileErrorCode.SECURITY_ERR,
  AbortError: CoreFileErrorCode.ABORT_ERR,
  NotReadableError: CoreFileErrorCode.NOT_READABLE_ERR,
  // A name that the storage doesn't allow.
  TypeError: CoreFileErrorCode.ENCODING_ERR,
  NoModificationAllowedError: CoreFileErrorCode.NO_MODIFICATION_ALLOWED_ERR,
  InvalidStateError: CoreFileErrorCode.INVALID_STATE_ERR,
  InvalidModificationError: CoreFileErrorCode.INVALID_MODIFICATION_ERR,
  ENOTEMPTY: CoreFileErrorCode.INVALID_MODIFICATION_ERR,
  EINVAL: CoreFileErrorCode.INVALID_MODIFICATION_ERR,
  QuotaExceededError: CoreFileErrorCode.QUOTA_EXCEEDED_ERR,
  ENOSPC: CoreFileErrorCode.QUOTA_EXCEEDED_ERR,
  TypeMismatchError: CoreFileErrorCode.TYPE_MISMATCH_ERR,
  ENOTDIR: CoreFileErrorCode.TYPE_MISMATCH_ERR,
  EISDIR: CoreFileErrorCode.TYPE_MISMATCH_ERR,
  EEXIST: CoreFileErrorCode.PATH_EXISTS_ERR,
};

/**
 * Converts an error to one with the codes that callers expect. The browser's own codes differ: its 8 means "not found".
 */
export function toFileError(error: any): CoreFileError {
  const code = codes[error?.code] ?? codes[error?.name] ?? codes[findCode(error?.message)];
  if (code) {
    return fileError(code);
  }

  return fileError(error instanceof Error ? null : (error?.code ?? null), error?.message);
}

/** An error from a desktop program has lost its code, but its message begins with it. */
function findCode(message: unknown): string {
  return /\bE[A-Z]{3,}(?=:)/.exec(typeof message === 'string' ? message : '')?.[0] ?? '';
}

/**
 * For `catch`, if a missing file or folder is no error. Every other error is thrown again: a file that can't be read
 * isn't missing.
 */
export function ignoreMissing(error: CoreFileError | undefined): undefined {
  if (error?.code !== CoreFileErrorCode.NOT_FOUND_ERR) {
    throw error;
  }
}

export function fileError(code: CoreFileError['code'], message?: string): CoreFileError {
  const name = Object.entries(CoreFileErrorCode).find(([, value]) => value === code)?.[0];

  return { code, message: message ?? name ?? '' };
}
