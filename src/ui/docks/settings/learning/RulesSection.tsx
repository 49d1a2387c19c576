/*
 * Lists the rules that the owner has given for websites, each with the place where it holds and a
 * button to remove it. The list follows `domainRules`, so a removal or its undoing shows up
 * without any state kept here. No question comes before a removal; the toast offers the way back
 * instead.
 */
import { X } from "lucide-react";
import { shownAddress } from "#common/net/shown-address.ts";
import { domainRules, forgetDomainRules } from "#knowledge/skills/domain-rule-store.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { SettingsSection } from "../SettingsSection.tsx";

/** What the owner has said once about a website, and wants each time. */
export function RulesSection() {
  const rules = useServiceState(domainRules);
  // The rule is already gone when the toast appears, because `forgetDomainRules` runs while the
  // arguments are put together. What it returns is handed on as the undo. Matching by id spares
  // another rule with the same words.
  const remove = (id: string) => showToast("The rule is removed.", { undo: forgetDomainRules((rule) => rule.id === id) });
  return (
    <SettingsSection title="Your rules for websites" hint={`${BrandConfig.assistantName} follows them whenever it works there.`}>
      {rules.length === 0 && <p className="text-soft">There are none yet. Say in a chat what it should always or never do “on this site”.</p>}
      {rules.length > 0 && (
        <ul aria-label="Your rules for websites" className="flex flex-col divide-y divide-line">
          {rules.map(({ id, domain, pathPrefix = "", ruleText }) => (
            <li key={id} className="flex items-start gap-2 py-2">
              <div className="min-w-0 flex-1 wrap-anywhere">
                <h3 className="text-soft">{shownAddress(domain) + pathPrefix}</h3>
                <p dir="auto">{ruleText}</p>
              </div>
              <IconButton icon={X} label={`Remove the rule “${ruleText}”`} onClick={() => remove(id)} />
            </li>
          ))}
        </ul>
      )}
    </SettingsSection>
  );
}
