/*
 * Shows the greeting that callers hear first, and lets the owner replace it or go back to the
 * usual one. The connector keeps the config; this component holds a copy, which it reads again
 * after each change. A greeting of his own needs both a text and a tick under the waiver before
 * its button works, while the way back needs neither.
 */
import { useState } from "react";
import { receptionistTelephony } from "#connectors/telephony/receptionist-telephony.ts";
import { waiverText } from "#connectors/telephony/safe-harbor.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Checkbox } from "../../../kit/fields/Checkbox.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { TextArea } from "../../../kit/fields/TextArea.tsx";
import { Fold } from "../../../kit/layout/Fold.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";

interface GreetingFieldsProps {
  companyId: string;
  companyName: string;
  botName: string;
}

/** The greeting keeps to the law. Another one is possible, if the owner answers for it himself. */
export function GreetingFields({ companyId, companyName, botName }: GreetingFieldsProps) {
  // An empty name is passed as undefined, which means that none was given.
  const read = () => receptionistTelephony.getSafeHarborReceptionistConfig(companyId, companyName, botName || undefined);
  // A copy from the first render. It doesn't follow the connector by itself, so change has to read
  // it again.
  const [config, setConfig] = useState(read);
  const [draft, setDraft] = useState(config.customGreetingOverride ?? "");
  const [isAccepted, setIsAccepted] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  // Read at every render, unlike the copy above, so the usual greeting is made with the company
  // and bot name as they are now.
  const { defaultSafeHarborGreeting: usual } = read();

  // With true it returns to the usual greeting and clears the owner's; with false it puts the
  // draft in force.
  async function change(safeHarborEnabled: boolean) {
    setIsBusy(true);
    // A tick left in the box doesn't count on the way back: the waiver is sent as accepted just
    // together with a greeting of his own.
    const answer = await receptionistTelephony.setSafeHarborReceptionistConfig(companyId, {
      safeHarborEnabled, waiverAccepted: !safeHarborEnabled && isAccepted, outboundConsentAttested: false, customGreetingOverride: safeHarborEnabled ? "" : draft.trim(),
    });
    setIsBusy(false);
    // A tick holds for one attempt, whether it succeeds or not. Another greeting has to be
    // answered for anew.
    setIsAccepted(false);
    // Read back rather than assumed, so after a refusal the quote still shows what the connector
    // holds.
    setConfig(read());
    if (safeHarborEnabled) setDraft("");
    showToast(answer.ok ? "Callers hear it once you let the receptionist answer again." : answer.error, answer.ok ? {} : { tone: "failed" });
  }

  return (
    <div className="flex flex-col gap-2">
      <h3 className="font-medium">What callers hear first</h3>
      <blockquote className="border-l-2 border-line-strong pl-3 wrap-anywhere">{config.customGreetingOverride || usual}</blockquote>
      {!config.safeHarborEnabled && <Button size="small" className="self-start" isBusy={isBusy} onClick={() => void change(true)}>Back to the usual greeting</Button>}
      <Fold label="Use another greeting">
        <Field label="Your greeting" hint="The usual one says that an assistant answers, and that the call is recorded: many states ask for both.">
          <TextArea value={draft} onChange={setDraft} placeholder={usual} />
        </Field>
        <p className="text-soft">{waiverText}</p>
        <Checkbox label="I have read this, and answer for it myself" isChecked={isAccepted} onChange={setIsAccepted} />
        <Button className="self-start" isBusy={isBusy} disabled={!isAccepted || !draft.trim()} onClick={() => void change(false)}>Use my greeting</Button>
      </Fold>
    </div>
  );
}
