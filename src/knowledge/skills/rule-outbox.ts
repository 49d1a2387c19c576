import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { cleanLearnedText } from "../sites/learned-text.ts";
import type { DomainRule } from "./domain-rule-store.ts";

const entrySchema = z.object({
  id: z.string(),
  domain: z.string(),
  pathPrefix: z.string(),
  ruleText: z.string(),
  /** ISO */
  queuedAt: z.string(),
});
const mostEntries = 100;
const outbox = storedRecord<readonly z.infer<typeof entrySchema>[]>({
  key: "vyra_hive_playbook_outbox_v1", schema: entriesOf(entrySchema), initial: [],
});

/** Lays a rule out for the exchange. Nothing sends it yet: who does, asks the owner first. */
export function appendDomainRuleOutbox({ id, domain, pathPrefix = "/", ruleText, createdAt }: DomainRule): void {
  const entry = {
    id, domain, pathPrefix: cleanLearnedText(pathPrefix), ruleText: cleanLearnedText(hideSpokenSecrets(ruleText)),
    queuedAt: new Date(createdAt).toISOString(),
  };
  outbox.update((entries) => [...entries, entry].slice(-mostEntries));
}

export function dropFromRuleOutbox(rules: readonly DomainRule[]): void {
  const ids = new Set(rules.map(({ id }) => id));
  if (outbox.getState().some(({ id }) => ids.has(id))) outbox.update((entries) => entries.filter(({ id }) => !ids.has(id)));
}
