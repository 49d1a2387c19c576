import { z } from "zod";
import { botManager } from "../manager/bot-manager.ts";

const text = z.coerce.string().catch("");

/** What an app has the studio do, as it can't itself. */
const errandSchema = z.discriminatedUnion("errand", [
  z.object({ errand: z.literal("open_overlay") }),
  z.object({ errand: z.literal("show_on_overlay"), cue: z.looseObject({ type: z.string() }) }),
  z.object({ errand: z.literal("decode_vin"), vin: text }),
]);

/** Gives back what the app is to say about it. */
export async function runErrand(wanted: unknown): Promise<string> {
  const { data } = errandSchema.safeParse(wanted);
  switch (data?.errand) {
    case "open_overlay":
      return (await botManager.openObsLiveOverlayInBrowser()).summary;
    case "show_on_overlay":
      return (await (await import("../vertical/obs-connection.ts")).showOnOverlay(data.cue)) ?? "It is on your stream.";
    case "decode_vin":
      return (await (await import("../vertical/vin-decoder.ts")).decodeVinViaNhtsaApi(data.vin)).rawSummary;
    default:
      return "The studio doesn't know what this app wants.";
  }
}
