import type { ElementBoundingBox } from "./vision-contract.ts";

interface Size {
  width: number;
  height: number;
}

const mostMarks = 50;
const smallestMark = 12;
const tagHeight = 16;

/** The picture with a numbered red box over each element; rejects when it can't be drawn. */
export async function drawMarks(dataUrl: string, boxes: readonly ElementBoundingBox[], page: Size | null): Promise<string> {
  const image = new Image();
  image.src = dataUrl;
  await image.decode();
  const canvas = document.createElement("canvas");
  canvas.width = image.naturalWidth || 1280;
  canvas.height = image.naturalHeight || 800;
  const pen = canvas.getContext("2d");
  if (!pen) throw new Error("Nothing can be drawn here.");
  pen.drawImage(image, 0, 0);
  pen.font = "bold 12px sans-serif";
  pen.textBaseline = "top";
  pen.lineWidth = 2;
  const scaleX = page?.width ? canvas.width / page.width : 1;
  const scaleY = page?.height ? canvas.height / page.height : 1;
  for (const box of boxes.slice(0, mostMarks)) {
    if (box.x < 0 || box.y < 0) continue;
    const [x, width] = [box.x, box.width].map((length) => Math.round(length * scaleX)) as [number, number];
    const [y, height] = [box.y, box.height].map((length) => Math.round(length * scaleY)) as [number, number];
    if (x >= canvas.width || y >= canvas.height) continue;
    pen.strokeStyle = "rgba(239, 68, 68, 0.85)";
    pen.strokeRect(x, y, Math.max(width, smallestMark), Math.max(height, smallestMark));
    const label = `#${box.id}`;
    const tagY = Math.max(0, y - tagHeight);
    pen.fillStyle = "#DC2626";
    pen.fillRect(x, tagY, pen.measureText(label).width + 8, tagHeight);
    pen.fillStyle = "#FFFFFF";
    pen.fillText(label, x + 4, tagY + 2);
  }
  return canvas.toDataURL("image/jpeg", 0.86);
}
