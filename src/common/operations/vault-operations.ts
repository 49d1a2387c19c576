import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const entryTypeSchema = z.enum(["login", "api_key", "secret_token", "recovery_code", "otp_backup"]);

const vaultEntrySchema = z.object({
  id: z.string(),
  siteName: z.string(),
  url: z.string(),
  username: z.string(),
  /** The secret. Only in a save request and in a credential answer, never in a list. */
  password: z.string().optional(),
  hasPassword: z.boolean(),
  notes: z.string(),
  updatedAt: z.number(),
  entryType: entryTypeSchema.optional(),
  companyName: z.string().optional(),
  projectName: z.string().optional(),
  authStatus: z.string().optional(),
  needsPasswordUpdate: z.boolean().optional(),
  partition: z.string().optional(),
});

const credentialRequestSchema = z.object({
  query: z.string(),
  activeProjectName: z.string().optional(),
  activeCompanyName: z.string().optional(),
  activeCompanyEntityId: z.string().optional(),
  excludeEntryTypes: z.array(entryTypeSchema).optional(),
  preferNonLogin: z.boolean().optional(),
  liveWebviewUrl: z.string().optional(),
  webContentsId: z.number().optional(),
  blindOnly: z.boolean().optional(),
});

/** One credential of one company. */
export type VaultEntry = z.infer<typeof vaultEntrySchema>;
export type VaultEntryType = z.infer<typeof entryTypeSchema>;
export type CredentialRequest = z.infer<typeof credentialRequestSchema>;
export type CredentialAnswer = VaultEntry & { originBlocked?: boolean };

export interface VaultOperations {
  /** Adds or updates an entry; answers the whole list, without secrets. */
  vaultSave(entry: Partial<VaultEntry>): Promise<VaultEntry[]>;
  vaultList(): Promise<VaultEntry[]>;
  vaultGetCredentials(request: CredentialRequest): Promise<CredentialAnswer | null>;
}

export const vaultArguments: ArgumentSchemas<VaultOperations> = {
  vaultSave: z.tuple([vaultEntrySchema.partial()]),
  vaultList: z.tuple([]),
  vaultGetCredentials: z.tuple([credentialRequestSchema]),
};
