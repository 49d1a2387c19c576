/*
 * Draws a switch for each company among the projects and one for work without a project. The ids
 * of those switched on are kept in the settings as regulatedCompanies. Projects and settings are
 * both watched, so the rows follow a change of either.
 */
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { Switch } from "../../../kit/fields/Switch.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SettingsSection } from "../SettingsSection.tsx";

/** Which of the owner's companies work with data that public AI chats must not get. */
export function RegulatedDataSection() {
  const { projects } = useServiceState(projectHub);
  const marked = useServiceState(currentSettings, ({ regulatedCompanies }) => regulatedCompanies) ?? [];
  // A Map keeps the last value for a key, so after the reversal the hub's first project of a
  // company gives its name. The copy is needed because reverse changes an array in place.
  const identities = [...projects].reverse().map(companyIdentityOf);
  const companies = new Map(identities.map(({ companyEntityId, companyDisplayName }) => [companyEntityId, companyDisplayName]));
  const withoutProject = companyOfProject(null);
  // Work without a project is taken out here and added as the last row under its own label;
  // otherwise its key would appear twice.
  const rows = [...companies].filter(([id]) => id !== withoutProject).sort(([, one], [, other]) => one.localeCompare(other));

  return (
    <SettingsSection
      title="Financial, payroll and tax data"
      hint="Public AI chats in the browser get no work of a company that is switched on. Pages and files of that kind are noticed anyway."
    >
      <div>
        {[...rows, [withoutProject, companies.size > 0 ? "Work without a project" : "All my work"] as const].map(([id, name]) => (
          <Switch
            key={id}
            label={name}
            isOn={marked.includes(id)}
            onChange={(isOn) => void updateSettings((settings) => {
              // Starts from the settings handed in, not from the rendered list, and takes the id
              // out first, so it can't be stored twice.
              const others = (settings.regulatedCompanies ?? []).filter((other) => other !== id);
              return { ...settings, regulatedCompanies: isOn ? [...others, id] : others };
            })}
          />
        ))}
      </div>
    </SettingsSection>
  );
}
