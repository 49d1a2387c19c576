/*
 * Draws an idea's picture at its natural size with the owner's lines over it, and returns both as
 * one JPEG attachment. It rejects where the picture can't be decoded or there is no canvas
 * context, so a caller must be ready to go on without it.
 */
import type { IdeaCard } from "#common/operations/idea-operations.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";

const gold = "#f5b301";

/** The idea's picture with what the owner has drawn on it, to go with a message. */
export async function ideaPicture({ id, title, imageDataUrl = "", goldMarkup }: IdeaCard): Promise<ChatAttachment> {
  const picture = new Image();
  picture.src = imageDataUrl;
  await picture.decode();
  const canvas = document.createElement("canvas");
  const { naturalWidth: width, naturalHeight: height } = picture;
  // Setting its size clears a canvas, so this comes before any drawing.
  Object.assign(canvas, { width, height });
  const pen = canvas.getContext("2d");
  if (!pen) throw new Error("Nothing can be drawn here.");
  pen.drawImage(picture, 0, 0);
  // Grows with the picture but stays at 3 pixels or more: a width of 300 would give 2 and gets 3,
  // while 1500 gets 10.
  Object.assign(pen, { strokeStyle: gold, lineWidth: Math.max(3, width / 150), lineCap: "round", lineJoin: "round" });
  for (const { points } of goldMarkup) {
    pen.beginPath();
    // On a fresh path the first lineTo just sets the starting point. The shares become pixels of
    // the full picture here.
    for (const { x, y } of points) pen.lineTo(x * width, y * height);
    pen.stroke();
  }
  const dataUrl = canvas.toDataURL("image/jpeg", 0.85);
  // Base64 puts three bytes into four characters. The prefix of the data URL is counted too, so
  // the size is an estimate.
  return { id, name: `${title}.jpg`, mimeType: "image/jpeg", kind: "image", sizeBytes: Math.round(dataUrl.length * 0.75), dataUrl };
}
