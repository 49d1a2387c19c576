/*
 * Gives a bot its face in three ways: from a picture that is chosen or dropped, from the gallery,
 * or drawn from a description. Pictures and drawings run as jobs through workInStudio, and
 * useStudioWork, under the same name, tells whether one is running and gets onStatus for its
 * messages. The description is shared: drawing uses it, and the gallery gets it for the
 * characters.
 */
import { Paintbrush, Volume2 } from "lucide-react";
import { useEffect, useState, type DragEvent } from "react";
import { lookOf } from "#bots/faces/face-choice.ts";
import { prepareToDrawFaces } from "#bots/faces/portrait/draw-face.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import type { FaceCategory } from "#common/bots/face-bundle.ts";
import { BotFace } from "../../bots/stage/BotFace.tsx";
import { needsGeminiKey, useGeminiKey } from "../../bots/use-gemini-key.ts";
import { classes } from "../../kit/classes.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { FileButton } from "../../kit/controls/FileButton.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { auditionBot } from "./audition-bot.ts";
import { FaceGallery } from "./FaceGallery.tsx";
import { studioCharacters, styleChoices } from "./studio-characters.ts";
import { useStudioWork, workInStudio } from "./use-studio-work.ts";

/** Where a bot gets its face: from a photo, the library, or a description. */
export function FaceStudio({ bot, onStatus }: { bot: BotRecord; onStatus: (status: string) => void }) {
  // A face that comes with the studio has its id there.
  const [description, setDescription] = useState(studioCharacters.some(({ id }) => id === bot.customFacePrompt) ? "" : bot.customFacePrompt ?? "");
  const [style, setStyle] = useState<FaceCategory>("realistic_3d");
  // The hook and both jobs must use this same name. The bot's id in it keeps the work on two bots
  // apart.
  const workName = `face of ${bot.id}`;
  const isAtWork = useStudioWork(workName, onStatus);
  const [isOver, setIsOver] = useState(false);
  // Only drawing needs the key; without one, pictures and the gallery can still be used.
  const hasKey = useGeminiKey();
  // Handed over as the effect itself, so whatever it returns is taken by React as the cleanup. In
  // a tab under Activity it runs again each time the tab is shown.
  useEffect(prepareToDrawFaces, []);

  // Without a file, as when something other than a file is dropped, no job starts. A failure is
  // turned into a sentence, so the job ends with a message either way.
  const takePhoto = (picture: File | undefined) => picture && workInStudio(workName, "Looking for the face…", () =>
    botManager.installOwnPortrait(bot.id, picture).then(({ message }) => message, () => "The picture could not be made a face."));

  // The first text stands until the manager reports progress through onProgress. A rejected
  // drawing also ends in a message rather than an error.
  const draw = () => workInStudio(workName, "Step 1/2: Generating Master Portrait...", (onProgress) => {
    const options = { mode: "generate_3d", stylePreset: style, forceRegenerate: true, onProgress } as const;
    // A description of nothing but blanks is passed as undefined, not as an empty string.
    return botManager.findAndInstallFaceForBot(bot.id, description.trim() || undefined, options)
      .then(({ message }) => message, () => "Could not generate 3D portrait rig.");
  });

  // Spread onto the outermost element, so a picture can be dropped anywhere in the studio and not
  // just on the face.
  const drop = {
    onDragOver: (event: DragEvent) => {
      // Without this the browser doesn't accept the place as a target, and no drop event follows.
      event.preventDefault();
      setIsOver(true);
    },
    // Also fires when the pointer passes from one child to another; the next dragover sets the
    // ring again.
    onDragLeave: () => setIsOver(false),
    onDrop: (event: DragEvent) => {
      // Keeps the browser from opening the dropped file in place of the page.
      event.preventDefault();
      setIsOver(false);
      // Of several files only the first is taken; an empty list gives undefined, which takePhoto
      // passes over.
      void takePhoto(event.dataTransfer.files[0]);
    },
  };

  return (
    <div className="flex flex-wrap gap-5" {...drop}>
      <div className="mx-auto flex w-64 shrink-0 flex-col gap-3">
        <div className={classes("rounded-dialog", isOver && "ring-2 ring-accent")} aria-busy={isAtWork}>
          <BotFace botId={bot.id} botName={bot.name} {...lookOf(bot)} size="stage" customSizePx={256} isActiveBot />
        </div>
        <div className="flex flex-wrap gap-2">
          <FileButton accept="image/*" isBusy={isAtWork} onFiles={([picture]) => void takePhoto(picture)}>Choose a picture</FileButton>
          <Button icon={Volume2} onClick={() => void auditionBot(bot, `Hello, I'm ${bot.name}.`)}>Listen</Button>
        </div>
        <p className="text-soft">A photo or a drawing; you can drop it here, too. It stays on this computer.</p>
      </div>
      <div className="flex min-w-64 flex-1 flex-col gap-4">
        <FaceGallery bot={bot} description={description} onStatus={onStatus} />
        <section className="flex flex-col gap-2">
          <h3 className="caps">Draw a new one</h3>
          <Field label="Who it is" hint={hasKey ? "Your Gemini key pays for the picture. The voice goes by this, too." : needsGeminiKey}>
            <TextArea value={description} onChange={setDescription} placeholder="An old captain with a white beard" rows={2} />
          </Field>
          <div className="flex flex-wrap justify-end gap-2">
            <Select label="Style" options={styleChoices} value={style} onChange={setStyle} />
            <Button icon={Paintbrush} disabled={!hasKey} isBusy={isAtWork} onClick={draw}>Draw it</Button>
          </div>
        </section>
      </div>
    </div>
  );
}
