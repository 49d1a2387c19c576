/*
 * Describes as plain data the tools for this computer outside the browser. An entry that can be
 * used has an example and a guide, or refers by "sameAs" to one that has; an entry that can't be
 * used so far has "waitsFor" in their place, with the reason in words.
 */
import type { ToolGroup } from "./tool-facts.ts";

/**
 * Spread into both desktop entries, so that they give the same reason. It comes last there: an
 * "effect" or "reach" added here would override theirs.
 */
const noDesktop = { waitsFor: "the studio can't work in other desktop programs so far" } as const;

/** This computer beside the browser: its network, its camera and the programs on its desktop. */
export const machineToolFacts = {
  inspect_multiwan_trunk: { effect: "reads", reach: null, example: {}, guide: "tells of this computer's network connections" },
  poll_wan_trunk_telemetry: { sameAs: "inspect_multiwan_trunk" },
  probe_link_mtu: {
    effect: "reads", reach: null, opens: ["target"], example: { target: "example.com" },
    guide: "measures how large a packet may be on the way to a host",
  },
  use_webcam: {
    effect: "changes", reach: "camera", example: { mode: "snapshot" },
    guide: "takes a picture with the owner's webcam, for you to see next",
  },
  control_microphone: { effect: "changes", reach: "camera", waitsFor: "the microphone is the owner's to switch" },
  run_desktop_app_bridge: {
    effect: "changes", reach: "computer", isToldOnDemand: true, isLong: true, needs: [["app"], ["scriptContent"]], otherNames: { scriptContent: ["script", "code", "text"], inputFilePath: ["inputPath", "input"], app: ["program", "target"] },
    example: { app: "blender", scriptContent: "import bpy\n…", outputPath: "/home/ana/cup.glb" },
    guide: 'runs a script in a program of the desktop, in the language of that. But for OBS Studio, it has none of the owner\'s files open: name one as "inputFilePath", and the script finds the paths in STUDIO_INPUT and STUDIO_OUTPUT',
  },
  desktop_scan_window: { effect: "changes", reach: "computer", ...noDesktop },
  desktop_interact: { effect: "changes", reach: "computer", ...noDesktop },
} as const satisfies ToolGroup;
