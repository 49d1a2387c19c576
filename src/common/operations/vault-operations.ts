import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

export const vaultEntryTypeSchema = z.enum(["login", "api_key", "secret_token", "recovery_code", "otp_backup"]);

export const vaultEntrySchema = z.object({
  id: z.string(),
  siteName: z.string(),
  url: z.string(),
  username: z.string(),
  /** The secret. Only in a save request and in a credential answer, never in a list. */
  password: z.string().optional(),
  hasPassword: z.boolean(),
  notes: z.string(),
  updatedAt: z.number(),
  entryType: vaultEntryTypeSchema.optional(),
  companyName: z.string().optional(),
  projectName: z.string().optional(),
  /** Companies beside its own that the owner lets use it, by name. */
  sharedWith: z.array(z.string()).optional(),
  authStatus: z.string().optional(),
  needsPasswordUpdate: z.boolean().optional(),
  partition: z.string().optional(),
  /** Servers beside its own site to which the owner has let the secret go, as some sites leave signing in to others. */
  sentTo: z.array(z.string()).optional(),
});

const credentialRequestSchema = z.object({
  query: z.string(),
  /** Which of several accounts is preferred. */
  username: z.string().optional(),
  activeProjectName: z.string().optional(),
  activeCompanyName: z.string().optional(),
  activeCompanyEntityId: z.string().optional(),
  excludeEntryTypes: z.array(vaultEntryTypeSchema).optional(),
  preferNonLogin: z.boolean().optional(),
  liveWebviewUrl: z.string().optional(),
  webContentsId: z.number().optional(),
  blindOnly: z.boolean().optional(),
});

const blindFillSchema = z.object({
  vaultRecordId: z.string(),
  /** The credential's address, for records whose id has changed. */
  query: z.string(),
  /** The page: one of the docked views, or the active tab of real Chrome. */
  webContentsId: z.number().int().positive().optional(),
  targetChrome: z.literal(true).optional(),
  fieldKind: z.enum(["username", "password"]),
  x: z.number(),
  y: z.number(),
  submitViaEnter: z.boolean(),
  /** The owner has agreed that this address' site gets it, although it was saved for another one. Not for sign-ins. */
  approvedUrl: z.string().optional(),
});

const envInjectionSchema = z.object({
  /** The folder of a registered project. */
  projectPath: z.string(),
  /** The entry's id, name or address. */
  vaultQuery: z.string(),
  envKey: z.string(),
});

/** One credential of one company. */
export type VaultEntry = z.infer<typeof vaultEntrySchema>;
export type VaultEntryType = z.infer<typeof vaultEntryTypeSchema>;
export type CredentialRequest = z.infer<typeof credentialRequestSchema>;
export type BlindFill = z.infer<typeof blindFillSchema>;
type CredentialAnswer = VaultEntry & { originBlocked?: boolean };

export interface VaultOperations {
  /** Adds an entry, or updates the one of this id, or else of this name, site and company. Answers the whole list. */
  vaultSave(entry: Partial<VaultEntry>): Promise<VaultEntry[]>;
  /** For good, with its secret. Answers the list that is left. */
  vaultDelete(request: { id: string }): Promise<VaultEntry[]>;
  /** All entries, newest first, without secrets. */
  vaultList(): Promise<VaultEntry[]>;
  /** Whether what is saved can be opened; else the error says how to get it back. */
  vaultCheckKey(): Promise<Outcome>;
  /**
   * The entry of the active company that the query names by id, site name or address. Without a secret when
   * only `hasPassword` was asked for, or when the live page belongs to another site (`originBlocked`).
   */
  vaultGetCredentials(request: CredentialRequest): Promise<CredentialAnswer | null>;
  /**
   * Types a stored value into the field at a point, after comparing the page's site with the credential's
   * unless the owner has approved the page.
   * `verified`: the field holds something afterwards.
   */
  vaultBlindFillField(request: BlindFill): Promise<{ ok: boolean; verified: boolean; error?: string }>;
  /**
   * Writes the secret of one of the project's company into the project's environment file, where git doesn't commit it.
   * `envFile` is the file's name.
   */
  vaultInjectSecretToEnv(request: z.infer<typeof envInjectionSchema>): Promise<{ ok: boolean; envFile?: string; error?: string }>;
  /** The secrets of the studio's own settings, such as provider keys, by name. No credential request reaches them. */
  vaultLoadSettingsSecrets(): Promise<Record<string, string>>;
  /** Keeps the given ones and leaves the others; an empty text removes one. */
  vaultSaveSettingsSecrets(secrets: Record<string, string>): Promise<void>;
}

export const vaultArguments: ArgumentSchemas<VaultOperations> = {
  vaultSave: z.tuple([vaultEntrySchema.partial()]),
  vaultDelete: z.tuple([z.object({ id: z.string() })]),
  vaultList: z.tuple([]),
  vaultCheckKey: z.tuple([]),
  vaultGetCredentials: z.tuple([credentialRequestSchema]),
  vaultBlindFillField: z.tuple([blindFillSchema]),
  vaultInjectSecretToEnv: z.tuple([envInjectionSchema]),
  vaultLoadSettingsSecrets: z.tuple([]),
  vaultSaveSettingsSecrets: z.tuple([z.record(z.string(), z.string())]),
};
