/** One named local database. */
export class SQLiteDB {
  execute(_sql: string, _params?: any[]): Promise<any> {
    throw new Error('Not built yet');
  }
}
