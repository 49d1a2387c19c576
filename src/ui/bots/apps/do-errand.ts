import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

const text = z.string().max(200).optional();
const errandSchema = z.discriminatedUnion("name", [
  z.object({ name: z.literal("open the overlay") }),
  z.object({
    name: z.literal("show on the stream"),
    cue: z.object({ type: z.enum(["tier", "card_pull"]), tier: z.number().optional(), buyer: text, amount: z.number().optional(), name: text, price: text }),
  }),
  z.object({ name: z.literal("decode a vin"), vin: z.string().max(40) }),
]);

/** Does what a button of an app needs and the closed page can't: the stream's overlay, and the vehicle register. */
export async function doErrand(given: unknown, answer: (message: object) => void): Promise<void> {
  const { data: errand } = errandSchema.safeParse(given);
  if (errand?.name === "open the overlay") {
    const { summary } = await botManager.openObsLiveOverlay();
    showToast(summary.replaceAll("`", ""));
  } else if (errand?.name === "show on the stream") {
    sendBroadcast("daravor_obs_overlay", errand.cue);
    const { showOnStream } = await import("#bots/vertical/obs-connection.ts");
    const problem = await showOnStream(errand.cue);
    if (problem) showToast(problem, { tone: "failed" });
  } else if (errand?.name === "decode a vin") {
    const { decodeVinViaNhtsaApi } = await import("#bots/vertical/vin-decoder.ts");
    const { rawSummary } = await decodeVinViaNhtsaApi(errand.vin);
    answer({ type: "daravor_vehicle", summary: rawSummary });
  }
}
