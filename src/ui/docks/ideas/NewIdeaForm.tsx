/*
 * Takes down a new idea with its note, example address, picture and section. All fields live in
 * one draft per project in a module-level observable, and each edit goes through change, so the
 * form itself holds no state. On submit the draft is emptied and the values it had go to the
 * parent, which does the saving. A picture takes the same path whether it is chosen as a file or
 * pasted.
 */
import { Lightbulb, X } from "lucide-react";
import type { ClipboardEvent } from "react";
import { toDataUrl } from "#platform/data-url.ts";
import { redrawPicture } from "#platform/redraw-picture.ts";
import { observable } from "#platform/state/observable.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { FileButton } from "../../kit/controls/FileButton.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { isTextPasted } from "../../kit/fields/is-text-pasted.ts";
import { Select } from "../../kit/fields/Select.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { GoldMarkup } from "./GoldMarkup.tsx";
import type { IdeaSection, NewIdea } from "./idea-actions.ts";

/**
 * Also stands for the draft of a project that has none yet. As one shared constant, it is the same
 * object at each read.
 */
const nothing: NewIdea = { title: "", note: "", sourceUrl: "", imageDataUrl: "", goldMarkup: [], section: "" };
const widestPicture = 640;
/**
 * The Select's value for no section. The draft has an empty string for that, and the two are
 * swapped on the way in and out.
 */
const noSection = "-";

/** By project. They outlast the screen: the owner may look something up in his app meanwhile. */
const drafts = observable<Readonly<Record<string, NewIdea>>>({});

interface NewIdeaFormProps {
  cwd: string;
  sections: readonly IdeaSection[];
  onCapture: (idea: NewIdea) => Promise<boolean>;
}

export function NewIdeaForm({ cwd, sections, onCapture }: NewIdeaFormProps) {
  const idea = useServiceState(drafts, (all) => all[cwd] ?? nothing);
  // Builds on the draft as it is at the moment of the update, so a picture that is ready late
  // doesn't undo text typed meanwhile. Drafts of other projects are carried over as they are.
  const change = (part: Partial<NewIdea>) => drafts.update((all) => ({ ...all, [cwd]: { ...(all[cwd] ?? nothing), ...part } }));

  async function take(file: File | undefined) {
    // No file at all and a file of another type are both passed over without a message.
    if (!file?.type.startsWith("image/")) return;
    // A failed read and a failed redraw both end as an empty string, so the one check below
    // reports either.
    const imageDataUrl = await toDataUrl(file).then((address) => redrawPicture(address, widestPicture)).catch(() => "");
    // The old lines go with the old picture, since their points are shares of that one.
    if (imageDataUrl) change({ imageDataUrl, goldMarkup: [] });
    else showToast(`${file.name} can't be read as a picture.`, { tone: "failed" });
  }

  function paste(event: ClipboardEvent) {
    const [file] = event.clipboardData.files;
    // Without a file, or where isTextPasted holds, the browser pastes into the field as usual.
    if (!file || isTextPasted(event.clipboardData)) return;
    event.preventDefault();
    void take(file);
  }

  async function capture() {
    // At once: the owner may have the next one in mind.
    change({ ...nothing, section: idea.section });
    // Here idea is still the draft as this render saw it, so emptying the store first takes
    // nothing away from what is saved.
    await onCapture(idea);
  }

  const { title, note, sourceUrl, imageDataUrl, goldMarkup, section } = idea;
  return (
    <Form onSubmit={capture} onPaste={paste} className="flex flex-col gap-2 border-b border-line p-3">
      <TextInput aria-label="Idea" placeholder="What would make the app better?" value={title} onChange={(text) => change({ title: text })} />
      <TextArea aria-label="Note" placeholder="Note" rows={1} value={note} onChange={(text) => change({ note: text })} />
      <TextInput aria-label="Example" placeholder="Address of a page that does it well" inputMode="url" value={sourceUrl} onChange={(text) => change({ sourceUrl: text })} />
      {imageDataUrl && (
        <div className="relative max-w-80">
          <GoldMarkup imageDataUrl={imageDataUrl} label="Picture of the idea" markup={goldMarkup} onChange={(markup) => change({ goldMarkup: markup })} />
          <Button size="small" icon={X} onClick={() => change({ imageDataUrl: "", goldMarkup: [] })} className="absolute top-2 right-2 bg-raised!">Remove</Button>
        </div>
      )}
      <div className="flex flex-wrap items-center gap-2">
        <FileButton accept="image/*" onFiles={([file]) => void take(file)}>Add a picture</FileButton>
        <Select
          label="Section"
          options={[{ value: noSection, label: "No section" }, ...sections.map(({ slug, title: name }) => ({ value: slug, label: name }))]}
          value={section || noSection}
          onChange={(slug) => change({ section: slug === noSection ? "" : slug })}
        />
        <span className="flex-1" />
        <Button type="submit" kind="primary" icon={Lightbulb}>Keep it</Button>
      </div>
    </Form>
  );
}
