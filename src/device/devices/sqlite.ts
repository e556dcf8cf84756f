import { Injectable } from '@angular/core';
import { phoneBridge } from '../shells';

/** The phone's result of one statement. */
export interface CoreSQLiteResult {
  rows: { length: number; item(index: number): any };
  /** The id of the inserted row. */
  insertId?: number;
}

/** An open database of the phone. */
export interface CoreSQLiteObject {
  open(): Promise<unknown>;
  close(): Promise<unknown>;
  executeSql(sql: string, params?: any[]): Promise<CoreSQLiteResult>;
  /** Runs all statements or none. */
  sqlBatch(statements: (string | [string, any[]])[]): Promise<unknown>;
}

/** The phone's SQL databases. On other devices this isn't used: the database service has its own implementation. */
@Injectable({ providedIn: 'root', useFactory: () => phoneBridge()?.sqlite ?? new CoreDeviceSQLite() })
export class CoreDeviceSQLite {
  /** Opens a database, and creates it if it is missing. */
  create(_options: { name: string; location: 'default' }): Promise<CoreSQLiteObject> {
    return Promise.reject(new Error('create is only supported in mobile devices'));
  }

  deleteDatabase(_options: { name: string; location: 'default' }): Promise<unknown> {
    return Promise.reject(new Error('deleteDatabase is only supported in mobile devices'));
  }
}
