/*
 * Puts together the page for local models: the computer, the installed models, the engine, more
 * models to choose from, and the dialog for swapping. It also sees to it that the model server is
 * scanned, on opening if nothing is known yet, and whenever the window gets the focus while Ollama
 * is missing. No scan is started from here during a set-up.
 */
import { useEffect, useState } from "react";
import { localModelHost } from "#models/local/local-model-host.ts";
import { SegmentedControl } from "../../../kit/fields/SegmentedControl.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { HardwareTiers } from "./cards/HardwareTiers.tsx";
import { ModelCatalogue } from "./cards/ModelCatalogue.tsx";
import { RecommendedSetups } from "./cards/RecommendedSetups.tsx";
import { RolePinRows } from "./cards/RolePinRows.tsx";
import { InstalledModels } from "./InstalledModels.tsx";
import { localBrain } from "./local-brain-state.ts";
import { scanLocalModelServer } from "./scan-model-server.ts";
import { SparseEngine } from "./SparseEngine.tsx";
import { SwapModelDialog } from "./SwapModelDialog.tsx";
import { ThisComputer } from "./ThisComputer.tsx";

/** Sets up the models that run on this computer. */
export function LocalBrainSection() {
  // `lookOnReturn` is the effect itself, and what it returns is the clean-up. The empty list keeps
  // it to one listener for as long as the section is mounted.
  useEffect(lookOnReturn, []);
  return (
    <>
      <ThisComputer />
      <InstalledModels />
      <SparseEngine />
      <MoreModels />
      <SwapModelDialog />
    </>
  );
}

/**
 * The keys are the values of the control and make up `ListName`, and their order is the order on
 * screen. A new entry here is all that another list needs.
 */
const lists = {
  setups: { label: "Set-ups", List: RecommendedSetups },
  computers: { label: "By computer", List: HardwareTiers },
  work: { label: "By work", List: RolePinRows },
  all: { label: "All models", List: ModelCatalogue },
};
type ListName = keyof typeof lists;
const listNames = Object.keys(lists) as ListName[];

/** One list at a time: they offer much the same models. */
function MoreModels() {
  const [chosen, choose] = useState<ListName>("setups");
  // The capital letter matters: JSX would take `list` for an HTML tag.
  const { List } = lists[chosen];
  const options = listNames.map((value) => ({ value, label: lists[value].label }));
  return (
    <SettingsSection
      title="More models"
      aside={<SegmentedControl label="Sort the models" options={options} value={chosen} onChange={choose} />}
    >
      <List />
    </SettingsSection>
  );
}

/** Looks for models at first, and when the owner comes back, perhaps from installing Ollama. */
function lookOnReturn(): () => void {
  // Reads both states at each focus, since the listener lives on while they change. Once Ollama is
  // online, coming back costs no scan.
  const look = () => {
    const isMissing = !localModelHost.getProfile().ollamaOnline;
    if (isMissing && !localBrain.getState().setup) void scanLocalModelServer();
  };
  // A status from an earlier visit is enough, so reopening the section doesn't scan again by
  // itself.
  const { status, setup } = localBrain.getState();
  if (!status && !setup) void scanLocalModelServer();
  window.addEventListener("focus", look);
  return () => window.removeEventListener("focus", look);
}
