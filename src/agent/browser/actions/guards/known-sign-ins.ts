import { namesPrice } from "#common/guards/approvals/sums.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { FormPlace } from "../../../in-page/sign-in/read-form-place.ts";
import { keepReadingName, knowsReadingName, pathWithoutChance } from "../press/known-readings.ts";

/** Whether a look has found that this very form only signs in. What somebody has changed in it since it came is seen each time. */
export function isKnownSignIn(form: FormPlace, page: string): boolean {
  return form.alsoSends.length === 0 && knowsReadingName(nameOfForm(form, page));
}

export function keepSignIn(form: FormPlace, page: string): void {
  keepReadingName(nameOfForm(form, page));
}

function nameOfForm({ sendsTo, presets, says }: FormPlace, page: string): string {
  // A clock may stand there, or how many have signed in today. But another price is another matter.
  const lines = [...presets, ...says.split("\n")].map((line) => (namesPrice(line) ? line : withoutChance(line)));
  return `sign-in ${checksumOf([...[page, ...sendsTo].map(withoutJourney), ...lines].join("\n"))}`;
}

/** Most sign-ins are told in their address where to lead next, and who has come. */
function withoutJourney(address: string): string {
  const words = [...(URL.parse(address)?.searchParams ?? [])].filter(([, value]) => /^[a-z]+$/i.test(value));
  return `${originKeyOf(address)}${pathWithoutChance(address).replace(/;[^/]*/g, "")}?${new URLSearchParams(words).toString()}`;
}
