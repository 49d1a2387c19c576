import type { XRayMode } from "#common/operations/xray-operations.ts";

/** What may be taken over of an app that somebody else has made. */
export const xrayModeOptions: readonly { value: XRayMode; label: string; hint: string }[] = [
  { value: "clean_room_spec", label: "A look of its own", hint: "Only what it does is taken over, from a written description." },
  { value: "ui_clone_extend", label: "The same look", hint: "Colours, fonts and measures are taken over as well." },
];
