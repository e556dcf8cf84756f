import { Injectable } from '@angular/core';
import { CoreDbProvider } from '@providers/db';
import { SqliteClient } from '@core/emulator/classes/sqlite-client';

/** Keeps databases in memory: the browser's real storage serves only one test file at a time. */
@Injectable()
export class MemoryDbProvider extends CoreDbProvider {
  protected override makeClient(): SqliteClient {
    return new SqliteClient();
  }
}
