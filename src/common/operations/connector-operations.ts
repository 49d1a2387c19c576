import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const valuesSchema = z.record(z.string(), z.unknown());

const endpointSchema = z.object({
  id: z.string(),
  method: z.enum(["GET", "POST", "PUT", "PATCH", "DELETE"]),
  baseUrl: z.string(),
  pathTemplate: z.string(),
  authHeaderMode: z.string(),
  authHeaderName: z.string().optional(),
  headers: z.record(z.string(), z.string()).optional(),
  bodySchema: z.unknown().optional(),
  responseSecretPaths: z.array(z.string()).optional(),
  fields: z.array(z.object({ name: z.string(), place: z.enum(["path", "query", "body"]), isInSeconds: z.boolean().optional() })).optional(),
  mutating: z.boolean(),
});

const schemaApiRequestSchema = z.object({
  providerId: z.string(),
  workspaceId: z.string(),
  schema: z.object({ addon_id: z.string(), name: z.string(), domain: z.string(), aliases: z.array(z.string()), endpointsJson: z.array(endpointSchema) }),
  endpointId: z.string(),
  pathParams: valuesSchema,
  queryParams: valuesSchema.optional(),
  payload: valuesSchema,
  /** The owner has agreed to this very call. */
  confirmedByHuman: z.boolean(),
  safeMode: z.boolean(),
  /** A key that the owner has just pasted, in place of the saved one. */
  triedKey: z.string().optional(),
});
/** A call of a service's interface. The host adds the key: the page never sees it. */
export type SchemaApiRequest = z.infer<typeof schemaApiRequestSchema>;

export interface SchemaApiAnswer {
  /** It was sent, but the service hasn't said what became of it. */
  mayBeDone?: boolean;
  ok: boolean;
  summary: string;
  data?: unknown;
  /** The service's website is the way: there is no key, or no such call. */
  fallbackToBrowser?: boolean;
  requiresHumanConfirmation?: boolean;
  /** The service knows no such key. */
  isKeyRefused?: boolean;
  /** A part of the key is missing, so nothing was sent. */
  isKeyIncomplete?: boolean;
  /** It only reads, and will answer after that time. */
  retryAfterMs?: number;
  /** Names of secrets in the answer that went into the vault instead. */
  vaultedHandles?: string[];
}

const backupRequestSchema = z.object({
  /** By which it can be stopped. */
  runId: z.string(),
  workspaceId: z.string(),
  /** Days, such as "2025-01-01". Without them, everything is kept. */
  dateRangeStart: z.string().optional(),
  dateRangeEnd: z.string().optional(),
});
export type BackupRequest = z.infer<typeof backupRequestSchema>;

/** What a backup holds. It also stands beside the records. */
export interface BackupManifest {
  runId: string;
  service: string;
  finishedAt: string;
  dateRange: { start: string; end: string } | null;
  latestDirectory: string;
  /** Every list was read to its end. */
  allPagesSwept: boolean;
  totalRecordsAcrossAllTables: number;
  /** By the name that the service has for the list. */
  entities: Record<string, { total: number; expectedUiTotal?: number; problem?: string }>;
  /** Fields that the service doesn't tell this key. */
  withheldFields: string[];
  /** What no question of the backup can ask for. */
  leftOutFields: string[];
}

export interface BackupAnswer {
  ok: boolean;
  requiresLogin?: boolean;
  summaryMarkdown: string;
  manifest?: BackupManifest;
}

const credentialNameSchema = z.object({ workspaceId: z.string(), providerId: z.string() });

/** The outside services that the owner has connected. */
export interface ConnectorOperations {
  vaultExecuteSchemaApi(request: SchemaApiRequest): Promise<SchemaApiAnswer>;
  vaultHasApiCredential(request: z.infer<typeof credentialNameSchema>): Promise<{ hasCredential: boolean }>;
}

export interface KeyTried {
  isRefused: boolean;
  /** Whose it is; "" where it can't be told. */
  account: string;
  problem: string;
  /** To be kept in place of the one that was tried: that may be used up. */
  key: string;
}

export interface BackupOperations {
  /** Copies all that Jobber holds for the owner into files of his own. It may take long. */
  jobberFullBackupExecute(request: BackupRequest): Promise<BackupAnswer>;
  jobberFullBackupStop(request: { runId: string }): Promise<void>;
  /** Whether Jobber knows a key that the owner has just pasted. */
  jobberTryKey(request: { key: string }): Promise<KeyTried>;
}

export const connectorArguments: ArgumentSchemas<ConnectorOperations> = {
  vaultExecuteSchemaApi: z.tuple([schemaApiRequestSchema]),
  vaultHasApiCredential: z.tuple([credentialNameSchema]),
};

export const backupArguments: ArgumentSchemas<BackupOperations> = {
  jobberFullBackupExecute: z.tuple([backupRequestSchema]),
  jobberFullBackupStop: z.tuple([z.object({ runId: z.string() })]),
  jobberTryKey: z.tuple([z.object({ key: z.string().min(1) })]),
};
