import { z } from "zod";
import { request } from "#platform/http/request.ts";

export interface VinDecodeResult {
  vin: string;
  year: string;
  make: string;
  model: string;
  trim: string;
  engineDisplacementL: string;
  engineCylinders: string;
  fuelType: string;
  driveType: string;
  bodyClass: string;
  gvwr: string;
  plantCountry: string;
  rawSummary: string;
}

const service = "https://vpic.nhtsa.dot.gov";
const longestWaitMs = 15_000;
/** It is copied along from papers and messages. No such number has an "I". */
const label = /^\W*vin\b(?:\s*(?:number|no)\b)?/i;
const answerSchema = z.object({ Results: z.array(z.record(z.string(), z.unknown())).catch([]) });
const nothing = {
  trim: "", engineDisplacementL: "", engineCylinders: "", fuelType: "", driveType: "", bodyClass: "", gvwr: "", plantCountry: "",
};

/** What a vehicle is, from its number. Never fails: where the service doesn't answer, it says so. */
export async function decodeVinViaNhtsaApi(written: string): Promise<VinDecodeResult> {
  const vin = written.replace(label, "").replace(/[^a-z\d]/gi, "").toUpperCase().slice(0, 17);
  const unknown = { vin: vin || "INVALID_VIN", year: "Unknown", make: "Unknown", model: "Unknown", ...nothing };
  if (vin.length < 11) return { ...unknown, rawSummary: "Please provide a valid 17-character Vehicle Identification Number (VIN)." };

  const answer = await request(`${service}/api/vehicles/DecodeVinValuesExtended/${encodeURIComponent(vin)}?format=json`, {
    via: "host", firstByteMs: longestWaitMs, silenceMs: longestWaitMs,
  });
  const read = answer.ok ? answerSchema.safeParse(await answer.response.json().catch(() => null)).data : undefined;
  if (!read) return { ...unknown, rawSummary: `${vin}: the vehicle register can't be reached now, so nothing is known of this vehicle.` };

  const entry = read.Results[0] ?? {};
  const field = (name: string) => String(entry[name] ?? "").trim();
  const decoded = {
    vin,
    year: field("ModelYear") || "Unknown Year",
    make: field("Make") || "Unknown Make",
    model: field("Model") || "Unknown Model",
    trim: field("Trim") || field("Series"),
    engineDisplacementL: field("DisplacementL") && `${field("DisplacementL")}L`,
    engineCylinders: field("EngineCylinders") && `${field("EngineCylinders")}-Cyl`,
    fuelType: field("FuelTypePrimary"),
    driveType: field("DriveType"),
    bodyClass: field("BodyClass"),
    gvwr: field("GVWR"),
    plantCountry: [field("PlantCity"), field("PlantState"), field("PlantCountry")].filter(Boolean).join(", "),
  };
  if (!field("Make") && !field("Model")) return { ...unknown, rawSummary: `${vin}: the vehicle register knows no vehicle with this number. Compare it with the one on the vehicle.` };
  const details = [decoded.engineDisplacementL, decoded.engineCylinders, decoded.fuelType, decoded.driveType].filter(Boolean).join(" • ");
  const name = [decoded.year, decoded.make, decoded.model, decoded.trim].filter(Boolean).join(" ");
  // One wrong letter can mean another engine.
  const doubt = /[1-9]/.test(field("ErrorCode")) ? " ⚠️ The register finds a mistake in this number: compare it with the one on the vehicle." : "";
  return { ...decoded, rawSummary: `${name} (${details}) — Body: ${decoded.bodyClass || "Standard"}${doubt}` };
}
