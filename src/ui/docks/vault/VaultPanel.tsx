/*
 * Lists the vault's entries by company, filters them by the search, and opens the dialog that adds
 * or edits one. The entries come from the browser agent and the company from the project on
 * screen; both are watched, so the groups follow either. Rows and buttons open the dialog through
 * one function, where null stands for a new entry. Separately, the shell is asked whether the
 * saved secrets can still be opened, and a warning appears above the list if not.
 */
import { KeyRound, Plus, Search } from "lucide-react";
import { useCallback, useDeferredValue, useEffect, useMemo, useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { mayUseEntry } from "#common/vault/entry-choice.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Panel } from "../../kit/layout/Panel.tsx";
import { findEntries, groupEntries } from "./find-entries.ts";
import { VaultEntryDialog } from "./VaultEntryDialog.tsx";
import { VaultEntryRow } from "./VaultEntryRow.tsx";

/** The sign-ins and keys of all companies, first those of the one on screen. Their secrets are in the vault, and come out only where they are used. */
export function VaultPanel() {
  const entries = useBrowserAgent(() => dockedBrowserAgent.vaultEntries);
  const { companyEntityId, companyDisplayName: company } = useServiceState(shownProject, companyIdentityOf);
  const [search, setSearch] = useState("");
  // The field shows each letter at once, while the list may lag behind a little, so typing stays
  // smooth with many entries.
  const wanted = useDeferredValue(search);
  const groups = useMemo(() => {
    // Judged over all entries and not just those found, since grouping needs to know which ones
    // the company on screen may use.
    const usable = entries.filter((one) => mayUseEntry(one, companyEntityId));
    return groupEntries(findEntries(entries, wanted), { companyName: company, usable });
  }, [entries, wanted, company, companyEntityId]);
  const loss = useLostKey(entries);
  const [isOpen, setIsOpen] = useState(false);
  /** Null for a new one. It stays while the dialog closes. */
  const [entry, setEntry] = useState<VaultEntry | null>(null);

  // Must stay the same function between renders, or the memo of each row would be useless. It sets
  // the entry along with the open state, so the dialog never opens with the previous one.
  const open = useCallback((chosen: VaultEntry | null) => {
    setEntry(chosen);
    setIsOpen(true);
  }, []);

  // An empty vault and a search without a match get different messages, and the search field
  // appears only when there is something to search. A group's heading is left out only if it is
  // the sole group and belongs to the company on screen; a sole group of another company keeps its
  // heading, so nobody takes it for the current one.
  return (
    <Panel
      title="Vault"
      actions={<IconButton icon={Plus} label="Add to the vault" onClick={() => open(null)} />}
      status={entries.length > 0 && (
        <TextInput
          type="search"
          icon={Search}
          aria-label="Search the vault"
          placeholder="Search the vault"
          value={search}
          onChange={setSearch}
        />
      )}
    >
      {loss && <p role="alert" data-tone="failed" className="wrap-anywhere text-tone">{`Nothing saved here can be used at the moment. ${loss}`}</p>}
      {entries.length === 0 && (
        <EmptyState icon={KeyRound} action={<Button onClick={() => open(null)}>Add a login or key</Button>}>
          {`${BrandConfig.assistantName} signs in with what you save here, and never sees it.`}
        </EmptyState>
      )}
      {entries.length > 0 && groups.length === 0 && <EmptyState icon={Search}>Nothing here has all of these words.</EmptyState>}
      {groups.map((group) => (
        <section key={group.company} aria-label={group.company}>
          {(groups.length > 1 || group.company !== company) && <h3 dir="auto" className="caps pt-1 pb-1">{group.company}</h3>}
          <ul className="-mx-2 flex flex-col">
            {group.entries.map((one) => (
              <VaultEntryRow key={one.id} entry={one} onOpen={open} />
            ))}
          </ul>
        </section>
      ))}
      <VaultEntryDialog isOpen={isOpen} entry={entry} company={company} onClose={() => setIsOpen(false)} />
    </Panel>
  );
}

/** Why nothing of what is saved can be opened; "" while it can. A restored kit changes that, and the entries. */
function useLostKey(entries: readonly VaultEntry[]): string {
  const [loss, setLoss] = useState("");
  useEffect(() => {
    // Asked again whenever the entries change. Without a bridge, or with one that lacks this
    // check, nothing is called and no loss is reported. A rejected call leaves the last answer
    // standing, because a check that failed to run says nothing about the key.
    void getShellBridge()?.vaultCheckKey?.().then((answer) => setLoss(answer.ok ? "" : answer.error), () => {});
  }, [entries]);
  return loss;
}
