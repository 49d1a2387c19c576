import { useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { suggestFreeSites } from "#agent/browser/core/free-sites.ts";
import { shownAddress } from "#common/net/shown-address.ts";
import { setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { mostLeaseOrigins, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { SegmentedControl } from "../../../kit/fields/SegmentedControl.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { DialogForm, FormDialog } from "../../../kit/overlays/FormDialog.tsx";

const durations = [
  { value: "15", label: "15 min" },
  { value: "30", label: "30 min" },
  { value: "60", label: "1 hour" },
  { value: "120", label: "2 hours" },
] as const;

interface FreeSitesDialogProps {
  isOpen: boolean;
  onClose: () => void;
}

/** On which sites the agent asks less, and for how long. */
export function FreeSitesDialog({ isOpen, onClose }: FreeSitesDialogProps) {
  return (
    <FormDialog isOpen={isOpen} onClose={onClose} title="Ask less on some sites" submitLabel="Let it act">
      <FreeSitesForm onDone={onClose} />
    </FormDialog>
  );
}

function FreeSitesForm({ onDone }: { onDone: () => void }) {
  const [sites, setSites] = useState(() => (dockedBrowserAgent.getActiveFullAutoLease()?.allowedOrigins ?? suggestFreeSites(dockedBrowserAgent)).map(shownAddress).join(", "));
  const [minutes, setMinutes] = useState<(typeof durations)[number]["value"]>("30");
  const [problem, setProblem] = useState<string | null>(null);

  function grant() {
    const named = sites.split(/[\s,;]+/).filter(Boolean);
    const unknown = named.find((site) => !originKeyOf(site));
    if (unknown) return setProblem(`"${unknown}" is no site. Write it like "getjobber.com".`);
    if (named.length === 0) return setProblem('Name at least one site, such as "getjobber.com".');
    const allowedOrigins = [...new Set(named.map(originKeyOf))];
    if (allowedOrigins.length > mostLeaseOrigins) return setProblem(`It may be ${mostLeaseOrigins} sites at most.`);
    setExecutionMode("act");
    dockedBrowserAgent.setAutonomyGear("full_auto_secure", { allowedOrigins, ttlMs: Number(minutes) * 60_000 });
    onDone();
  }

  return (
    <DialogForm onSubmit={grant}>
      <Field
        label="Sites"
        hint="There it still asks before it deletes, elsewhere before it clicks or types. Payments always stay yours."
        error={problem}
      >
        <TextInput
          value={sites}
          onChange={(next) => {
            setSites(next);
            setProblem(null);
          }}
          spellCheck={false}
          autoCapitalize="off"
        />
      </Field>
      <Field label="For how long">
        <SegmentedControl label="For how long" options={durations} value={minutes} onChange={setMinutes} />
      </Field>
    </DialogForm>
  );
}
