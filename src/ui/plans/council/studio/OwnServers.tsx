/*
 * Lets the owner set up two kinds of server as reviewers, each in a section drawn by `OwnServer`.
 * What is typed as address and model goes into the council preferences, while the access token of
 * the second server goes into the settings. The seat itself isn't made here: it arrives through
 * `targets`, and only then does a section show its connection test and seat card.
 */
import type { ReactNode } from "react";
import type { CouncilTarget } from "#plans/council/council-types.ts";
import { councilPrefs } from "#plans/council/targets/council-prefs.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { ConnectionTestNote } from "../../../docks/settings/providers/ConnectionTestNote.tsx";
import { modelNamed } from "../../../docks/settings/providers/provider-changes.ts";
import { SavedText } from "../../../docks/settings/SavedText.tsx";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { ReviewerKey } from "../../reviews/reviewer/ReviewerKey.tsx";
import { levelOf } from "./seat-choices.ts";
import { SeatCard } from "./SeatCard.tsx";
import { useReviewerTest } from "./use-reviewer-test.ts";

/** Reviewers on other machines of the owner's. Each can be chosen once its address and model are known. */
export function OwnServers({ targets }: { targets: readonly CouncilTarget[] }) {
  // Reduced to a boolean, so the key field learns whether a token is stored but not the token
  // itself.
  const hasToken = useServiceState(currentSettings, ({ councilServerToken }) => Boolean(councilServerToken));
  return (
    <>
      <OwnServer
        targets={targets}
        backend="lan_ollama"
        title="Ollama in your network"
        addressField="lanOllamaUrl"
        modelField="lanOllamaModel"
        placeholder="http://192.168.1.20:11434"
      />
      <OwnServer
        targets={targets}
        backend="self_hosted_openai"
        title="A server that speaks OpenAI's protocol"
        addressField="selfHostedUrl"
        modelField="selfHostedModel"
        placeholder="https://models.example.com/v1"
      >
        <ReviewerKey
          label="Access token"
          hint="Only where the server asks for one."
          isStored={hasToken}
          onSave={(councilServerToken) => updateSettings((settings) => ({ ...settings, councilServerToken }))}
        />
      </OwnServer>
    </>
  );
}

/**
 * These are keys of the council preferences. `OwnServer` both reads and writes through them, so a
 * name here must match the preference it stands for.
 */
type TextField = "lanOllamaUrl" | "lanOllamaModel" | "selfHostedUrl" | "selfHostedModel";

interface OwnServerProps {
  targets: readonly CouncilTarget[];
  /**
   * Picks the section's seat out of `targets` and is also the provider that the connection test is
   * given.
   */
  backend: "lan_ollama" | "self_hosted_openai";
  title: string;
  addressField: TextField;
  modelField: TextField;
  placeholder: string;
  /**
   * Stands between the model field and the test, whether or not there is a seat, so a token can be
   * entered before the server is listed.
   */
  children?: ReactNode;
}

function OwnServer({ targets, backend, title, addressField, modelField, placeholder, children }: OwnServerProps) {
  const prefs = useServiceState(councilPrefs);
  // Missing while the server can't be asked.
  const seat = targets.find((target) => target.backend === backend);
  // Each section has its own test state, so a result for one server doesn't show under the other.
  // The test is given the backend, model and thinking level, but neither address nor token.
  const { state, test } = useReviewerTest();
  // Takes the field first and returns the handler for its text. Spreading `current` keeps the
  // other preferences, so saving an address leaves the model and the other server alone. The
  // address is saved as it comes, while a model name first goes through `modelNamed`.
  const save = (field: TextField) => (text: string) => void councilPrefs.update((current) => ({ ...current, [field]: text }));

  return (
    <section aria-label={title} className="flex flex-col gap-2">
      <h3 className="font-medium">{title}</h3>
      <Field label="Address">
        <SavedText value={prefs[addressField]} onSave={save(addressField)} placeholder={placeholder} inputMode="url" />
      </Field>
      <Field label="Model" hint="Its name on the server.">
        <SavedText value={prefs[modelField]} onSave={(typed) => save(modelField)(modelNamed("local", typed))} />
      </Field>
      {children}
      {seat && (
        <>
          <div className="flex items-start gap-2">
            <Button
              isBusy={state.loading}
              onClick={() => void test({ provider: backend, modelId: seat.modelId, thinkingLevel: levelOf(seat.id) })}
            >
              Test
            </Button>
            <div className="min-w-0 flex-1 self-center">
              <ConnectionTestNote state={state} />
            </div>
          </div>
          <ul>
            <SeatCard target={seat} kind="Own server" badge="$0" />
          </ul>
        </>
      )}
    </section>
  );
}
