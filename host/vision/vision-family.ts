/*
 * Turns a base64 picture, with or without the front part of a data address, into its hash, or into
 * an empty text when it can't be decoded.
 */
import type { VisionOperations } from "#common/operations/vision-operations.ts";
import { differenceHash } from "./difference-hash.ts";
import { decodePng } from "./decode-png.ts";

const operations: VisionOperations = {
  async computePerceptualDhash(picture) {
    const decoded = decodePng(Buffer.from(picture.replace(/^data:[^,]*,/, ""), "base64"));
    return decoded ? differenceHash(decoded) : "";
  },
};

export const visionFamily = () => operations;
