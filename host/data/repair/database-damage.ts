/** The database's library refuses a file, or what it finds there can't be what was stored. */
export class DatabaseDamage extends Error {}
