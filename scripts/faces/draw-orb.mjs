/** How the orb feels: the size of its star, the light around it, and how far its rings have opened. */
const moods = {
  neutral: { star: 1, light: 0.5, open: 0 },
  blink: { star: 0.62, light: 0.34, open: 0 },
  happy: { star: 1.16, light: 0.78, open: 0.5, sparks: true },
  pout: { star: 0.82, light: 0.24, open: -0.35 },
  talk_small: { star: 1.08, light: 0.74, open: 0.4 },
  talking: { star: 1.24, light: 1, open: 1 },
};

/** Where a face would have eyes and mouth. */
export const pointsOfOrb = {
  leftSocket: [0.32, 0.5], rightSocket: [0.68, 0.5], leftIris: [0.32, 0.5], rightIris: [0.68, 0.5], noseBridgeY: 0.5, mouthCenterX: 0.5, mouthCenterY: 0.5,
};

/** A face without eyes: rings of light around a star, which grows as it speaks. */
export function drawOrb({ primary, secondary, eye }, expressionName) {
  // The moods need a key for each name in `expressions` of face-looks.mjs, or this destructuring
  // throws. `sparks` is set for happy alone and stays undefined, so falsy, elsewhere.
  const { star, light, open, sparks } = moods[expressionName];
  // Draws the same ellipse twice: first blurred and 2.6 times as thick, as a glow, then sharp on
  // top of it. `open` changes the vertical radius alone, before the turn: a height of 52 becomes
  // 66 when talking and 47.1 when pouting.
  const ring = (turn, width, height, colour, weight) => `
    <g transform="rotate(${turn} 256 256)">
      <ellipse cx="256" cy="256" rx="${width}" ry="${height + 14 * open}" fill="none" stroke="${colour}" stroke-width="${weight * 2.6}" opacity="${0.24 + 0.3 * light}" filter="url(#glow)"/>
      <ellipse cx="256" cy="256" rx="${width}" ry="${height + 14 * open}" fill="none" stroke="${colour}" stroke-width="${weight}"/>
    </g>`;
  // A star with four tips, each `length` from the centre. The curve between two tips bends towards
  // a control point `waist` away on both axes, so a smaller waist gives thinner rays. In neutral,
  // 88 and 11 put the top tip at y 168 and the first control point at 267, 245.
  const rays = (length, waist) => `M256 ${256 - length}Q${256 + waist} ${256 - waist} ${256 + length} 256Q${256 + waist} ${256 + waist} 256 ${256 + length}Q${256 - waist} ${256 + waist} ${256 - length} 256Q${256 - waist} ${256 - waist} 256 ${256 - length}Z`;
  // The view box starts at 62 and is 388 wide, so 256 is its middle, which `pointsOfOrb` gives as
  // 0.5. Shapes must stay within 194 of it: the light reaches 168 at most. Later elements cover
  // earlier ones, so the star lies over the rings.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="62 62 388 388">
    <defs>
      <radialGradient id="room" cx="50%" cy="50%" r="72%"><stop offset="0" stop-color="#5b1a1f"/><stop offset="0.5" stop-color="#2a0f14"/><stop offset="1" stop-color="#0b0a0d"/></radialGradient>
      <radialGradient id="light"><stop offset="0" stop-color="#fff7e0"/><stop offset="0.3" stop-color="${secondary}" stop-opacity="0.75"/><stop offset="0.65" stop-color="${primary}" stop-opacity="0.35"/><stop offset="1" stop-color="${primary}" stop-opacity="0"/></radialGradient>
      <linearGradient id="gold" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#fff6d6"/><stop offset="0.5" stop-color="${secondary}"/><stop offset="1" stop-color="#c98f2b"/></linearGradient>
      <linearGradient id="crimson" x1="0" y1="0" x2="1" y2="0"><stop offset="0" stop-color="#ff8a7a"/><stop offset="0.5" stop-color="${primary}"/><stop offset="1" stop-color="#a3162a"/></linearGradient>
      <filter id="glow" x="-60%" y="-60%" width="220%" height="220%" filterUnits="userSpaceOnUse"><feGaussianBlur stdDeviation="8"/></filter>
    </defs>
    <rect x="62" y="62" width="388" height="388" fill="url(#room)"/>
    <circle cx="256" cy="256" r="${118 + 50 * light}" fill="url(#light)" opacity="${0.35 + 0.5 * light}"/>
    ${ring(0, 158, 158, "url(#crimson)", 9)}${ring(-32, 150, 52, "url(#gold)", 8)}${ring(38, 150, 52, "url(#crimson)", 8)}${ring(90, 150, 46, "url(#gold)", 5)}
    <path d="${rays(96 * star, 9 * star)}" fill="${eye}" filter="url(#glow)" opacity="${0.5 + 0.5 * light}"/>
    <path d="${rays(88 * star, 11 * star)}" fill="${eye}"/><circle cx="256" cy="256" r="${19 * star}" fill="${eye}"/>
    ${sparks ? [[150, 168], [366, 182], [342, 352], [168, 346]].map(([x, y]) => `<circle cx="${x}" cy="${y}" r="7" fill="#fff6d6"/>`).join("") : ""}
  </svg>`;
}
