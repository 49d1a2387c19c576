/*
 * Shows the folder that holds the owner's skills and what was found in it, with the reason beside
 * a skill that can't be used. One function looks into the folder, both on opening and when the
 * owner asks for another look. Until a look has brought something, the whole section stays hidden.
 */
import { useCallback, useEffect, useState } from "react";
import { lookAtOpenSkills } from "#turn/context/open-skills.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { CopyButton } from "../../../kit/controls/CopyButton.tsx";
import { SettingsSection } from "../SettingsSection.tsx";

/**
 * Taken from the function itself, so the two can't drift apart. It includes null.
 */
type Skills = Awaited<ReturnType<typeof lookAtOpenSkills>>;

/** Ways of working that the owner has collected, and why one of them isn't used. */
export function SkillsSection() {
  const [found, setFound] = useState<Skills>(null);
  // Must stay the same function between renders: the effect below depends on it, and a new one
  // each time would look again after each result, without end. A failed look changes nothing, so
  // an earlier list stays on screen.
  const look = useCallback(() => void lookAtOpenSkills().then(setFound, () => {}), []);
  useEffect(look, [look]);
  if (!found) return null;

  return (
    <SettingsSection
      title="Skills"
      hint={`Ways of working that ${BrandConfig.assistantName} follows when they fit what you ask.`}
    >
      <div className="flex flex-wrap items-center gap-2">
        <code className="min-w-0 wrap-anywhere">{found.folder}</code>
        <CopyButton getText={() => found.folder} label="Copy the folder's path" />
        <Button onClick={look}>Look again</Button>
      </div>
      {found.skills.length === 0 && <p className="text-soft">There are none yet. Each is a folder in this one, with a file SKILL.md that says how to work.</p>}
      {found.skills.length > 0 && (
        <ul aria-label="Skills" className="flex flex-col divide-y divide-line">
          {found.skills.map(({ id, name, description, problem }) => (
            <li key={id} className="flex flex-col gap-0.5 py-2 wrap-anywhere">
              <h3 className="font-medium">{name}</h3>
              {description && <p className="line-clamp-2 text-soft">{description}</p>}
              {problem && <p data-tone="waiting" className="text-tone">{`Not used. ${problem}`}</p>}
            </li>
          ))}
        </ul>
      )}
    </SettingsSection>
  );
}
