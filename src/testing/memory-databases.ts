import { Injectable } from '@angular/core';
import { SqliteClient } from '@device/classes/sqlite-client';
import { CoreDbProvider } from '@providers/db';

/** Keeps databases in memory: the browser's real storage serves only one test file at a time. */
@Injectable()
export class MemoryDbProvider extends CoreDbProvider {
  protected override makeClient(): SqliteClient {
    return new SqliteClient();
  }
}
