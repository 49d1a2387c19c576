/*
 * Shows the owner's library of faces and the studio's characters as two grids of buttons, and
 * marks the face the bot wears. A click hands the choice to equipOwnFace or equipCharacter, which
 * get onStatus to report with. The bin on an own face only remembers the entry in state; the
 * deletion itself waits for the answer in the confirm dialog.
 */
import { Trash2 } from "lucide-react";
import { useEffect, useState } from "react";
import { customFaces, type CustomFaceEntry } from "#bots/database/face-bundles.ts";
import { builtInFace, builtInFaceIdOf, portraitOf } from "#bots/faces/face-choice.ts";
import { computeFaceUrlHash } from "#bots/faces/portrait-addresses.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { faceCategories } from "#common/bots/face-bundle.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { equipCharacter, equipOwnFace } from "./equip-face.ts";
import { characterOfStyle, studioCharacters, type StudioCharacter } from "./studio-characters.ts";

interface FaceGalleryProps {
  bot: BotRecord;
  /**
   * Used only when a character is chosen, where it is passed on to equipCharacter; own faces are
   * equipped without it.
   */
  description: string;
  onStatus: (status: string) => void;
}

/** The owner's own faces, and those that come with the studio. */
export function FaceGallery({ bot, description, onStatus }: FaceGalleryProps) {
  // Read from the shared store, so the result of the effect below has to arrive there; its promise
  // is dropped.
  const library = useServiceState(customFaces, (faces) => faces.library);
  // The entry whose deletion awaits an answer. Null means that no dialog is open.
  const [deleting, setDeleting] = useState<CustomFaceEntry | null>(null);
  // It is brought together from this browser and the host.
  useEffect(() => void botManager.getCategorizedCustomFaceLibrary(), []);

  // Compared with the ids in the library to find the worn face. If it is empty, the characters are
  // compared by their own id instead. A portrait with a hash that isn't in the library leaves both
  // grids without a mark.
  const worn = computeFaceUrlHash(portraitOf(bot));
  // Groups the faces in the order of faceCategories and counts from 1 within each: two faces of
  // one category and one of the next get 1, 2 and 1. The number is a position and isn't stored, so
  // after the first is deleted the second becomes 1. A face whose category isn't in that list
  // would not appear.
  const own = faceCategories.flatMap((category) => library.filter((face) => face.category === category).map((face, index) => ({ face, number: index + 1 })));
  return (
    <>
      {own.length > 0 && (
        <section className="flex flex-col gap-2">
          <h3 className="caps">Your faces</h3>
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(4rem,1fr))] gap-2">
            {own.map(({ face, number }) => {
              // The category's short label and the number, as in "Label 2"; it names the face on
              // its button and in the label of its bin.
              const label = `${characterOfStyle(face.category).shortLabel} ${number}`;
              return (
                <li key={face.id} className="group relative">
                  <FaceButton picture={face.url} label={label} hint={face.prompt} isWorn={face.id === worn} onClick={() => void equipOwnFace(bot, face, number, onStatus)} />
                  <span className="absolute top-0.5 right-0.5 rounded-control bg-pane/80 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 pointer-coarse:opacity-100">
                    <IconButton icon={Trash2} size="small" label={`Delete ${label}`} onClick={() => setDeleting(face)} />
                  </span>
                </li>
              );
            })}
          </ul>
        </section>
      )}
      <section className="flex flex-col gap-2">
        <h3 className="caps">Characters</h3>
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(4rem,1fr))] gap-2">
          {studioCharacters.map((character) => (
            <li key={character.id}>
              <FaceButton
                picture={builtInFace(character.id).neutral}
                label={character.shortLabel}
                isWorn={!worn && builtInFaceIdOf(bot) === character.id}
                onClick={() => void equipCharacter(bot, character, description, onStatus)}
              />
            </li>
          ))}
        </ul>
      </section>
      {deleting && (
        <ConfirmDialog
          isOpen
          title="Delete this face?"
          text={deleting.id === worn ? `It leaves the library. ${bot.name} keeps it until it gets another one.` : "The picture and its expressions go for good."}
          confirmLabel="Delete"
          isDangerous
          onConfirm={() => void botManager.deleteCustomFaceFromLibrary(deleting.id)}
          onClose={() => setDeleting(null)}
        />
      )}
    </>
  );
}

interface FaceButtonProps {
  picture: string;
  label: StudioCharacter["shortLabel"];
  /**
   * Becomes the tooltip. Characters pass none, and an own face passes its prompt as it is, so
   * undefined is allowed explicitly.
   */
  hint?: string | undefined;
  isWorn: boolean;
  onClick: () => void;
}

/**
 * The look of a worn face hangs on aria-pressed, through the aria-pressed and group-aria-pressed
 * classes, so what is seen and what a screen reader hears stay the same. The picture has an empty
 * alt because the label below already names the button.
 */
function FaceButton({ picture, label, hint, isWorn, onClick }: FaceButtonProps) {
  return (
    <button type="button" aria-pressed={isWorn} title={hint} onClick={onClick} className="group/face flex w-full flex-col gap-1 rounded-control text-label text-soft transition-colors hover:text-strong aria-pressed:text-strong">
      <img src={picture} alt="" draggable={false} className="aspect-square w-full rounded-control border border-line object-cover group-hover/face:border-line-strong group-aria-pressed/face:border-accent" />
      <span className="w-full truncate text-center">{label}</span>
    </button>
  );
}
