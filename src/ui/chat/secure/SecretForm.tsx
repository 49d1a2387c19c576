import { useEffect, useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { pageOnScreen } from "#agent/browser/tabs/page-on-screen.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { someNames } from "#common/text/some-names.ts";
import { composerDraft } from "#conversation/session/composer-draft.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { SecretInput } from "../../kit/fields/SecretInput.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { prefillSecret, readSignInPage, savedUserNames } from "./prefill-secret.ts";
import { letSecretPass, openSecureBlock, type OpenSecureBlock } from "./secure-block.ts";
import { continueAtHome, saveSecureBlockToVault } from "./secure-block-actions.ts";

interface SecretFormProps {
  mode: "api_key" | "login";
  block: OpenSecureBlock;
  /** Sends what stands in the composer, with a note for the model. */
  onSend: (note: string) => void;
  onClose: () => void;
}

const mostUserNames = 4;

/** A phone's task has its pages on the computer. */
function addressInFront(): string {
  return isPairedPhone() ? (homeMission.getState().mission?.pageOfWork ?? "") : pageOnScreen(dockedBrowserAgent).url;
}

type Progress = "open" | "saving" | "saved";

export function SecretForm({ mode, block, onSend, onClose }: SecretFormProps) {
  const { detection, notes } = block;
  // The owner may have deleted it himself.
  const isHoldingBack = useServiceState(composerDraft, ({ text }) => block.isHoldingBack && text.includes(detection?.secret ?? ""));
  const [typed, setTyped] = useState(() => prefillSecret(mode, detection, { text: composerDraft.getState().text, currentUrl: addressInFront() }));
  const [status, setStatus] = useState("");
  const [progress, setProgress] = useState<Progress>("open");
  const [needsCode, setNeedsCode] = useState(false);
  const [isChecked, setIsChecked] = useState(false);
  const botName = useChatBot()?.name ?? BrandConfig.assistantName;
  const isKey = mode === "api_key";
  const missingSite = !isKey && !typed.url.trim() ? "Say which site it is for." : null;
  const userNames = isKey || typed.username.trim() ? [] : savedUserNames(typed.url);
  // Else it would take the place of one of them.
  const missingUser = userNames.length > 1 ? `Say which account it is for. Saved are ${someNames(userNames, mostUserNames)}.` : null;
  // Some sites want a password alone: then he saves once more.
  const [isNameless, setNameless] = useState(false);
  const leftOut = !isKey && !typed.username.trim() && !missingUser;
  const missingSecret = typed.secret.trim() ? null : "Nothing is typed here yet.";
  const set = (change: Partial<typeof typed>) => setTyped((current) => ({ ...current, ...change }));

  useEffect(() => {
    if (isKey || !typed.url) return;
    // What he has filled in meanwhile stays.
    void readSignInPage(typed.url).then(({ siteName, username }) =>
      setTyped((current) => ({ ...current, siteName: current.siteName || siteName, username: current.username || username })));
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- once, for the page that was in front when the form opened
  }, []);

  // The phone may hear of its computer's page only once the form stands there.
  useEffect(() => {
    if (isKey || !isPairedPhone()) return;
    return homeMission.subscribe(({ mission }) => setTyped((current) => ({ ...current, url: current.url || (mission?.pageOfWork ?? "") })));
  }, [isKey]);

  async function save(shouldContinue: boolean) {
    setIsChecked(true);
    if (progress === "saving" || missingSite || missingUser || missingSecret) return;
    // A phone's computer knows whose account he has saved there, and asks by itself.
    if (leftOut && !isNameless && !isPairedPhone()) return setNameless(true);
    setProgress("saving");
    setStatus("");
    const showStatus = (text: string) => {
      setStatus(text);
      setProgress("saved");
      set({ secret: "" });
    };
    try {
      setNeedsCode(await saveSecureBlockToVault({ typed, block, shouldContinue, isNameless, sendDraft: onSend, showStatus }));
    } catch (error) {
      setStatus(`It is not in the vault: ${reasonOf(error)}`);
      setNameless(leftOut);
      setProgress("open");
    }
  }

  function sendAnyway() {
    if (detection) letSecretPass(detection.secret);
    onSend(notes);
  }

  function done() {
    onClose();
    continueAtHome();
  }

  const goOn = isKey ? (detection ? "Save and send" : `Save and tell ${botName}`) : "Save and sign in";
  return (
    <Form onSubmit={() => void save(true)} className="flex flex-col gap-3">
      {progress !== "saved" && (
        <>
          <p role={isHoldingBack ? "alert" : undefined} className="-mt-2 text-soft">
            {isHoldingBack && `Your message is not sent yet: it holds ${isKey ? "a key" : "a password"}. `}
            From the vault, the agent can use it without seeing it.
            {isPairedPhone() && !isSecureContext && " The way to your computer isn't encrypted: send it only in a Wi-Fi that you trust."}
          </p>
          <div className="grid grid-cols-2 gap-x-3 gap-y-2 max-tablet:[&>*:nth-child(n+3)]:col-span-2">
            <Field label="Site" error={isChecked ? missingSite : null}>
              <TextInput value={typed.url} onChange={(url) => set({ url })} inputMode="url" spellCheck={false} placeholder="https://" />
            </Field>
            <Field label="Name">
              <TextInput
                value={typed.siteName}
                onChange={(siteName) => set({ siteName })}
                placeholder={extractRegistrableDomain(typed.url) || "Saved Service"}
              />
            </Field>
            {isKey ? (
              <Field label="Environment variable">
                <TextInput value={typed.envKey} onChange={(envKey) => set({ envKey })} spellCheck={false} className="font-mono" />
              </Field>
            ) : (
              <Field label="User name" error={isChecked ? (missingUser ?? (leftOut && isNameless && !isPairedPhone() ? "Who signs in there? Save again if the site wants no name." : null)) : null}>
                <TextInput value={typed.username} onChange={(username) => set({ username })} autoComplete="off" spellCheck={false} />
              </Field>
            )}
            <Field label={isKey ? "Key" : "Password"} error={isChecked ? missingSecret : null}>
              <SecretInput value={typed.secret} onChange={(secret) => set({ secret })} startsShown={!isKey && detection !== null} />
            </Field>
          </div>
        </>
      )}
      <output className="wrap-anywhere empty:hidden">{progress === "saving" && isPairedPhone() ? "Your computer is at it. That may take a moment…" : status}</output>
      <footer className="flex flex-wrap justify-end gap-2">
        {progress === "saved" ? (
          <>
            <Button onClick={done}>Done</Button>
            {needsCode && (
              <Button kind="primary" onClick={() => openSecureBlock("2fa")}>
                Enter a code
              </Button>
            )}
          </>
        ) : (
          <>
            {isHoldingBack && (
              <Button kind="quiet" onClick={sendAnyway} className="mr-auto">
                Send anyway
              </Button>
            )}
            <Button onClick={() => void save(false)}>Save</Button>
            <Button kind="primary" type="submit" isBusy={progress === "saving"}>
              {goOn}
            </Button>
          </>
        )}
      </footer>
    </Form>
  );
}
