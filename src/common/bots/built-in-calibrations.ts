import type { FaceCalibration } from "./face-bundle.ts";

/** Where eyes and mouth are in the built-in pictures. `scripts/faces/draw-faces.mjs` writes this with them. */
export const builtInCalibrations: Readonly<Record<string, FaceCalibration>> = {
  "realistic_3d": {"leftSocket":[0.379,0.454],"rightSocket":[0.621,0.454],"leftIris":[0.379,0.454],"rightIris":[0.621,0.454],"noseBridgeY":0.454,"mouthCenterX":0.5,"mouthCenterY":0.232},
  "anime_3d": {"leftSocket":[0.363,0.418],"rightSocket":[0.637,0.418],"leftIris":[0.363,0.418],"rightIris":[0.637,0.418],"noseBridgeY":0.418,"mouthCenterX":0.5,"mouthCenterY":0.24},
  "cartoon_3d": {"leftSocket":[0.371,0.443],"rightSocket":[0.629,0.443],"leftIris":[0.371,0.443],"rightIris":[0.629,0.443],"noseBridgeY":0.443,"mouthCenterX":0.5,"mouthCenterY":0.232},
  "cute_2d": {"leftSocket":[0.343,0.397],"rightSocket":[0.657,0.397],"leftIris":[0.343,0.397],"rightIris":[0.657,0.397],"noseBridgeY":0.397,"mouthCenterX":0.5,"mouthCenterY":0.271},
  "orsela_cyber": {"leftSocket":[0.363,0.418],"rightSocket":[0.637,0.418],"leftIris":[0.363,0.418],"rightIris":[0.637,0.418],"noseBridgeY":0.418,"mouthCenterX":0.5,"mouthCenterY":0.24},
  "gamer_valkyrie": {"leftSocket":[0.363,0.418],"rightSocket":[0.637,0.418],"leftIris":[0.363,0.418],"rightIris":[0.637,0.418],"noseBridgeY":0.418,"mouthCenterX":0.5,"mouthCenterY":0.24},
  "coder_matrix": {"leftSocket":[0.363,0.418],"rightSocket":[0.637,0.418],"leftIris":[0.363,0.418],"rightIris":[0.637,0.418],"noseBridgeY":0.418,"mouthCenterX":0.5,"mouthCenterY":0.24},
  "wealth_oracle": {"leftSocket":[0.363,0.418],"rightSocket":[0.637,0.418],"leftIris":[0.363,0.418],"rightIris":[0.637,0.418],"noseBridgeY":0.418,"mouthCenterX":0.5,"mouthCenterY":0.24},
  "guardian_halo": {"leftSocket":[0.363,0.418],"rightSocket":[0.637,0.418],"leftIris":[0.363,0.418],"rightIris":[0.637,0.418],"noseBridgeY":0.418,"mouthCenterX":0.5,"mouthCenterY":0.24},
  "vyra_orb": {"leftSocket":[0.32,0.5],"rightSocket":[0.68,0.5],"leftIris":[0.32,0.5],"rightIris":[0.68,0.5],"noseBridgeY":0.5,"mouthCenterX":0.5,"mouthCenterY":0.5},
  "3d_hologram": {"leftSocket":[0.363,0.418],"rightSocket":[0.637,0.418],"leftIris":[0.363,0.418],"rightIris":[0.637,0.418],"noseBridgeY":0.418,"mouthCenterX":0.5,"mouthCenterY":0.24},
};
