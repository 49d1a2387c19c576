/*
 * Gives each type of vault entry its wording and icon in one record. The record is keyed by
 * VaultEntryType, so a type without a row doesn't compile. findEntries searches the labels too, so
 * a new wording changes what a search finds.
 */
import { CodeXml, KeyRound, LifeBuoy, ShieldCheck, UserRound, type LucideIcon } from "lucide-react";
import type { VaultEntryType } from "#common/operations/vault-operations.ts";

interface EntryKind {
  label: string;
  icon: LucideIcon;
  secretLabel: string;
  /** One code a line. */
  hasSeveralLines?: boolean;
}

/** In the order in which the form offers them. */
export const entryKinds: Readonly<Record<VaultEntryType, EntryKind>> = {
  login: { label: "Login", icon: UserRound, secretLabel: "Password" },
  api_key: { label: "API key", icon: KeyRound, secretLabel: "Key" },
  secret_token: { label: "Secret token", icon: CodeXml, secretLabel: "Token" },
  recovery_code: { label: "Recovery codes", icon: LifeBuoy, secretLabel: "Codes", hasSeveralLines: true },
  otp_backup: { label: "One-time backup codes", icon: ShieldCheck, secretLabel: "Codes", hasSeveralLines: true },
};
