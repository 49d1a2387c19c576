import type { IdeaCard } from "#common/operations/idea-operations.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { redrawPicture } from "#platform/redraw-picture.ts";

const longestSide = 1024;
const lineColor = "#d97706";

/** The picture of an idea with the owner's lines on it, for a model that is to build it. */
export async function pictureOfIdea({ title, imageDataUrl, goldMarkup }: IdeaCard): Promise<ChatAttachment | null> {
  if (!imageDataUrl) return null;
  const dataUrl = await redrawPicture(imageDataUrl, longestSide, (pen, { width, height }) => {
    pen.strokeStyle = lineColor;
    pen.lineWidth = Math.max(3, width / 160);
    pen.lineJoin = pen.lineCap = "round";
    for (const { points } of goldMarkup) {
      pen.beginPath();
      for (const { x, y } of points) pen.lineTo(x * width, y * height);
      pen.stroke();
    }
  }).catch(() => imageDataUrl);
  const mimeType = /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? "image/jpeg";
  return { id: "idea", name: `${title}.jpg`, mimeType, kind: "image", sizeBytes: dataUrl.length, dataUrl };
}
