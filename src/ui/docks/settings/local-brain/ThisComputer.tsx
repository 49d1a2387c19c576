/*
 * Sums up what the machine can do and offers a single next step. ThisComputer reads the local
 * brain view once and hands it to the parts that need it. A running setup, an obstacle, advice for
 * the cloud and the recommended model compete for one panel, in that order. Buttons call the
 * shared actions, and the result comes back through the view. The header can also start or stop
 * the model server and scan the hardware again.
 */
import { ExternalLink, RefreshCw } from "lucide-react";
import { useState } from "react";
import { localModelCatalogue } from "#models/local/local-model-catalogue.ts";
import { isOnThisMachine } from "#models/local/ollama-server.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { showSettingsTab } from "../settings-view.ts";
import { diskSizeOf } from "./disk-size.ts";
import { chooseLocalModel, runLocalLiveCheck, switchModelServer } from "./local-brain-actions.ts";
import { scanLocalModelServer } from "./scan-model-server.ts";
import { SetupProgress } from "./SetupProgress.tsx";
import { isSameModel, useLocalBrain, type LocalBrainView } from "./use-local-brain.ts";

/** What this machine can do, and the one thing to do next. */
export function ThisComputer() {
  const brain = useLocalBrain();
  const { setup, obstacle, status, advice, isCloudBetter, profile } = brain;
  // Tiers 0 and 1 have no local model in the tier table, so the rescan button is left out for
  // them.
  const canRunModels = profile.tierNumber >= 2;

  // The order of the cases in the panel matters: progress hides an obstacle, and an obstacle hides
  // both kinds of advice, since no model can be set up before it is gone. The status line below
  // stays silent during an obstacle, which has its own text, and during a setup it gives way to a
  // fixed sentence.
  return (
    <SettingsSection
      title="This computer"
      aside={
        <>
          <Pill>{advice.estimatedSpeedLabel}</Pill>
          <span className="flex-1" />
          <ServerSwitch brain={brain} />
          {canRunModels && (
            <IconButton icon={RefreshCw} label="Rescan hardware" disabled={brain.isScanning} onClick={() => void scanLocalModelServer()} />
          )}
        </>
      }
    >
      <div>
        <p className="font-medium">{advice.headline}</p>
        <p className="text-soft">{advice.plainEnglishSummary}</p>
      </div>
      <div className="rounded-control border border-line-strong bg-raised p-3">
        {setup ? <SetupProgress setup={setup} />
          : obstacle ? <SetupObstacle {...obstacle} />
          : isCloudBetter ? <CloudAdvice />
          : <RecommendedModel brain={brain} />}
      </div>
      <output className="text-soft wrap-anywhere empty:hidden">
        {setup ? "You can close the settings and go on working." : !obstacle && status}
      </output>
    </SettingsSection>
  );
}

/** Models and their server take memory that the owner may need for something else. */
function ServerSwitch({ brain: { profile, setup } }: { brain: LocalBrainView }) {
  // Covers only the time of the call. Whether the server is on is never kept here but read from
  // the profile.
  const [isBusy, setBusy] = useState(false);
  // Three conditions must hold: no setup is running, which needs the server; the shell can switch
  // it; and the endpoint is on this machine, because a server elsewhere can't be started or
  // stopped from here.
  if (setup || !getShellBridge()?.ollamaSetDaemonMode || !isOnThisMachine(profile.ollamaEndpoint)) return null;
  const isOn = profile.ollamaOnline;
  // Asks for the opposite of the state that was on screen at the click. The label changes only
  // once the profile reports the new state.
  const change = async () => {
    setBusy(true);
    await switchModelServer(!isOn);
    setBusy(false);
  };
  return (
    <Button size="small" isBusy={isBusy} onClick={() => void change()}>
      {isOn ? "Stop the model server" : "Start the model server"}
    </Button>
  );
}

function RecommendedModel({ brain }: { brain: LocalBrainView }) {
  const { mainModel: model, isInUse, isChecking, profile } = brain;
  // A model outside the catalogue has no entry. Its id then stands in for the name, the "best for"
  // text falls away, and the setup is labelled "Recommended".
  const entry = localModelCatalogue.find(({ id }) => isSameModel(id, model));
  const isInstalled = brain.isInstalled(model);
  // Can be "", in which case the comma before it is dropped too.
  const size = diskSizeOf(model, profile);

  // There are four outcomes for the button. A model in use can be tested if it is installed, and
  // has no button if it isn't. A model not in use is either switched to or set up, and both go
  // through chooseLocalModel.
  return (
    <div className="flex flex-wrap items-center gap-3">
      <div className="min-w-48 flex-1">
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1 font-semibold">
          {entry?.name ?? model}
          {isInUse ? <Pill tone="done">Answers your chats</Pill> : isSameModel(model, profile.bestMatch) && <Pill tone="done">★ Best Match</Pill>}
        </p>
        <p className="text-soft">
          {entry ? `${entry.bestFor}. ` : ""}
          {isInUse || isInstalled ? "On this computer" : "To download"}
          {size && `, ${size}`}
        </p>
      </div>
      {isInUse ? (
        isInstalled && (
          <Button isBusy={isChecking} onClick={() => void runLocalLiveCheck()}>
            Test it
          </Button>
        )
      ) : (
        <Button kind="primary" onClick={() => void chooseLocalModel(model, entry?.name ?? "Recommended")}>
          {isInstalled ? "Use it for chats" : "1-Click Auto-Setup"}
        </Button>
      )}
    </div>
  );
}

function CloudAdvice() {
  return (
    <div className="flex flex-wrap items-center gap-3">
      <p className="min-w-48 flex-1">A model in the cloud is the better choice here. Small local ones are listed below.</p>
      <Button kind="primary" onClick={() => showSettingsTab("models")}>
        Add an API key
      </Button>
    </div>
  );
}

/** Models need a server that runs them, and only the owner can install one. */
function SetupObstacle({ text, tryAgain }: NonNullable<LocalBrainView["obstacle"]>) {
  // An empty text falls back to the general sentence about Ollama. The retry is the obstacle's own
  // function, so this part needn't know what failed. With "noopener" the opened page gets no
  // handle on this window.
  return (
    <div role="alert" className="flex flex-col gap-3">
      <div>
        <p className="font-semibold">Local models need Ollama</p>
        <p className="text-soft">{text || "It is free, and runs the models. Start it, or install it, then try again."}</p>
      </div>
      <div className="flex flex-wrap justify-end gap-2">
        <Button onClick={tryAgain}>Retry</Button>
        <Button kind="primary" icon={ExternalLink} onClick={() => void window.open("https://ollama.com/download", "_blank", "noopener")}>
          Get Ollama
        </Button>
      </div>
    </div>
  );
}
