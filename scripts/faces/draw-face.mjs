import { expressions, styles } from "./face-looks.mjs";

const middle = 256;
/** The square of the drawing that the picture shows. */
const shown = { x: 62, y: 50, side: 388 };

/** A face of one character with one expression, as SVG. Only eyes, brows and mouth differ between its expressions. */
export function drawFace(character, expressionName) {
  const build = styles[character.style];
  const expression = expressions[expressionName];
  const parts = { ...character, build, expression };
  return `<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="${shown.x} ${shown.y} ${shown.side} ${shown.side}">
    <defs>${gradients(parts)}</defs>
    <rect x="${shown.x}" y="${shown.y}" width="${shown.side}" height="${shown.side}" fill="url(#room)"/>
    ${accessoryBehind(parts)}${hairBehind(parts)}${body(parts)}${head(parts)}${features(parts)}${hairInFront(parts)}${brows(parts)}${accessoryInFront(parts)}
  </svg>`;
}

/** Shares of the picture's width from the left, and of its height from below. */
export function pointsOfFace({ style }) {
  const { eyes, mouth } = styles[style];
  const share = (length) => Math.round((length / shown.side) * 1000) / 1000;
  const point = (x, y) => [share(x - shown.x), share(shown.y + shown.side - y)];
  const [left, right] = [-1, 1].map((side) => point(middle + side * eyes.apart, eyes.y));
  const [mouthCenterX, mouthCenterY] = point(middle, mouth.y + 4);
  return { leftSocket: left, rightSocket: right, leftIris: left, rightIris: right, noseBridgeY: left[1], mouthCenterX, mouthCenterY };
}

function gradients({ primary, secondary, skin, hair, eye, build: { shade } }) {
  return `
    <radialGradient id="room" cx="50%" cy="42%" r="72%">
      <stop offset="0" stop-color="${mix(primary, "#2a2a33", 0.22)}"/><stop offset="0.55" stop-color="${mix(primary, "#1b1b22", 0.5)}"/><stop offset="1" stop-color="${mix(primary, "#0d0d12", 0.8)}"/>
    </radialGradient>
    <linearGradient id="skin" x1="0.25" y1="0" x2="0.8" y2="1">
      <stop offset="0" stop-color="${mix(skin, "#ffffff", 0.3 * shade)}"/><stop offset="0.55" stop-color="${skin}"/><stop offset="1" stop-color="${mix(skin, "#a8523f", 0.26 * shade)}"/>
    </linearGradient>
    <linearGradient id="neck" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="${mix(skin, "#7c3327", 0.42)}"/><stop offset="1" stop-color="${mix(skin, "#a8523f", 0.12)}"/></linearGradient>
    <linearGradient id="hair" x1="0.2" y1="0" x2="0.75" y2="1">
      <stop offset="0" stop-color="${mix(hair, "#ffffff", 0.26)}"/><stop offset="0.4" stop-color="${hair}"/><stop offset="1" stop-color="${mix(hair, "#000000", 0.36)}"/>
    </linearGradient>
    <linearGradient id="hairBack" x1="0.5" y1="0" x2="0.5" y2="1"><stop offset="0" stop-color="${mix(hair, "#000000", 0.28)}"/><stop offset="1" stop-color="${mix(hair, "#000000", 0.52)}"/></linearGradient>
    <linearGradient id="gloss" x1="0" y1="0" x2="1" y2="0"><stop offset="0" stop-color="#fff" stop-opacity="0"/><stop offset="0.5" stop-color="#fff" stop-opacity="0.42"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></linearGradient>
    <linearGradient id="cloth" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="${mix(primary, "#ffffff", 0.12)}"/><stop offset="1" stop-color="${mix(primary, "#000000", 0.5)}"/></linearGradient>
    <linearGradient id="trim" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="${mix(secondary, "#ffffff", 0.35)}"/><stop offset="1" stop-color="${mix(secondary, "#000000", 0.2)}"/></linearGradient>
    <linearGradient id="iris" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="${mix(eye, "#000000", 0.58)}"/><stop offset="0.5" stop-color="${eye}"/><stop offset="1" stop-color="${mix(eye, "#ffffff", 0.5)}"/></linearGradient>
    <linearGradient id="white" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#cfd3e2"/><stop offset="0.45" stop-color="#ffffff"/></linearGradient>
    <radialGradient id="blush"><stop offset="0" stop-color="#f2605c"/><stop offset="1" stop-color="#f2605c" stop-opacity="0"/></radialGradient>
    <filter id="soft" x="-40%" y="-40%" width="180%" height="180%"><feGaussianBlur stdDeviation="7"/></filter>
    <filter id="glow" x="-60%" y="-60%" width="220%" height="220%"><feGaussianBlur stdDeviation="9"/></filter>`;
}

function outline({ build: { line }, hair }) {
  return line ? `stroke="${mix(hair, "#2a1416", 0.72)}" stroke-width="${line}" stroke-linejoin="round"` : "";
}

/** A little light from behind. */
function rim(parts) {
  return outline(parts) || `stroke="${mix(parts.hair, mix(parts.primary, "#ffffff", 0.4), 0.24)}" stroke-width="2" stroke-linejoin="round"`;
}

/** Forehead, cheeks and chin. */
function headPath({ build: { width, top, chin, chinWidth, cheek } }) {
  const [left, right, level] = [middle - width, middle + width, 246];
  return `M${left} ${level}C${left} ${top - 26} ${right} ${top - 26} ${right} ${level}C${right} ${level + cheek} ${middle + chinWidth} ${chin} ${middle} ${chin}C${middle - chinWidth} ${chin} ${left} ${level + cheek} ${left} ${level}Z`;
}

function body(parts) {
  const line = outline(parts);
  return `<g transform="translate(0 -22)">
    <path d="M96 512C100 446 150 428 206 418L306 418C362 428 412 446 416 512Z" fill="url(#cloth)" ${line}/>
    <path d="M216 352L216 420C216 448 296 448 296 420L296 352Z" fill="url(#neck)" ${line}/>
    <path d="M196 419C206 468 306 468 316 419L330 424C318 486 194 486 182 424Z" fill="url(#trim)" ${line}/>
    <path d="M118 512C122 470 140 452 166 442" fill="none" stroke="#fff" stroke-opacity="0.22" stroke-width="6" stroke-linecap="round"/></g>`;
}

function head(parts) {
  const { build, skin } = parts;
  const path = headPath(parts);
  const ear = (side) => `<ellipse cx="${middle + side * (build.width + 2)}" cy="278" rx="15" ry="24" fill="${mix(skin, "#a8523f", 0.2)}" ${outline(parts)}/>`;
  return `${ear(-1)}${ear(1)}
    <clipPath id="face"><path d="${path}"/></clipPath>
    <path d="${path}" fill="url(#skin)" ${outline(parts)}/>
    <g clip-path="url(#face)">
      <path d="M${middle - 150} 60H${middle + 150}V218C${middle + 90} 190 ${middle - 90} 190 ${middle - 150} 218Z" fill="#6d2c22" opacity="${0.24 * build.shade}" filter="url(#soft)"/>
      <ellipse cx="${middle + build.width}" cy="300" rx="34" ry="110" fill="#8b3a2c" opacity="${0.2 * build.shade}" filter="url(#soft)"/>
      <ellipse cx="${middle - 34}" cy="${build.eyes.y + 44}" rx="34" ry="18" fill="#fff" opacity="${0.2 * build.shade}" filter="url(#soft)"/>
    </g>`;
}

function features(parts) {
  const { build, expression } = parts;
  const { eyes, blush } = build;
  const cheekY = eyes.y + eyes.height + 24;
  const strength = blush * (expression.cheeks ? 1.5 : 1);
  const cheek = (side) => `<ellipse cx="${middle + side * (eyes.apart + 18)}" cy="${cheekY}" rx="27" ry="15" fill="url(#blush)" opacity="${strength}"/>`;
  return `<g clip-path="url(#face)">${cheek(-1)}${cheek(1)}</g>${drawEye(parts, -1)}${drawEye(parts, 1)}${nose(parts)}${mouth(parts)}`;
}

function drawEye({ build: { eyes, line, shade }, expression: { lids, cheeks }, hair }, side) {
  const { width, height, iris, tall, lash, apart, y, smiles } = eyes;
  const x = middle + side * apart;
  const dark = mix(hair, "#160d10", 0.78);
  const outer = side * 4;
  if (lids === 0) {
    return `<path d="M${x - width} ${y + 4}Q${x} ${y + height * 0.75 + 8} ${x + width} ${y + 4}" fill="none" stroke="${dark}" stroke-width="${lash + 1}" stroke-linecap="round"/>
      <path d="M${x + side * width} ${y + 4}l${side * 8} -3" stroke="${dark}" stroke-width="${lash * 0.7}" stroke-linecap="round"/>`;
  }
  if (cheeks && smiles) {
    return `<path d="M${x - width * 0.9} ${y + 9}Q${x} ${y - height * 1.15} ${x + width * 0.9} ${y + 9}" fill="none" stroke="${dark}" stroke-width="${lash + 1.5}" stroke-linecap="round"/>`;
  }
  const upper = y - height * (2 * lids - 0.45);
  const lower = y + height * (cheeks ? 0.72 : 1.28);
  const shape = `M${x - width} ${y + (side < 0 ? -1 : 3)}C${x - width * 0.6} ${upper} ${x + width * 0.6} ${upper} ${x + width} ${y + (side < 0 ? 3 : -1)}C${x + width * 0.55} ${lower} ${x - width * 0.55} ${lower} ${x - width} ${y + (side < 0 ? -1 : 3)}Z`;
  const id = `eye${side < 0 ? "L" : "R"}`;
  const look = y - height * 0.08;
  const rise = iris * tall;
  return `
    <clipPath id="${id}"><path d="${shape}"/></clipPath>
    <path d="${shape}" fill="url(#white)" ${line ? `stroke="${dark}" stroke-width="2"` : ""}/>
    <g clip-path="url(#${id})">
      <ellipse cx="${x}" cy="${look}" rx="${iris}" ry="${rise}" fill="url(#iris)"/>
      <ellipse cx="${x}" cy="${look}" rx="${iris * 0.46}" ry="${rise * 0.5}" fill="#120c14"/>
      <ellipse cx="${x}" cy="${look + rise * 0.62}" rx="${iris * 0.56}" ry="${rise * 0.24}" fill="#fff" opacity="0.3"/>
      <path d="M${x - width} ${y - height * 1.3}H${x + width}V${y - height * 0.42}Q${x} ${y - height * 0.92} ${x - width} ${y - height * 0.42}Z" fill="#1b1222" opacity="${0.26 * shade}"/>
      <circle cx="${x - iris * 0.34}" cy="${look - rise * 0.4}" r="${iris * 0.29}" fill="#fff"/>
      <circle cx="${x + iris * 0.38}" cy="${look + rise * 0.32}" r="${iris * 0.13}" fill="#fff" opacity="0.85"/>
    </g>
    <path d="M${x - width - (side < 0 ? 4 : 0)} ${y + (side < 0 ? -2 : 3)}C${x - width * 0.6} ${upper} ${x + width * 0.6} ${upper} ${x + width + (side > 0 ? 4 : 0)} ${y + (side < 0 ? 3 : -2)}" fill="none" stroke="${dark}" stroke-width="${lash}" stroke-linecap="round"/>
    <path d="M${x + side * (width - 2)} ${y - 3}q${outer} -2 ${side * 9} -8" fill="none" stroke="${dark}" stroke-width="${lash * 0.72}" stroke-linecap="round"/>
    <path d="M${x - width * 0.75} ${upper + height * 0.42}Q${x} ${upper + height * 0.02} ${x + width * 0.75} ${upper + height * 0.42}" fill="none" stroke="${mix(dark, "#c98a74", 0.6)}" stroke-width="1.8" opacity="${0.6 * shade}"/>`;
}

function brows({ build: { brow, eyes }, expression: { brows: up, tilt }, hair }) {
  const draw = (side) => {
    const x = middle + side * (eyes.apart + 2);
    const y = brow.y - up;
    const [inner, outer] = [x - side * brow.width, x + side * brow.width];
    return `<path d="M${inner} ${y + 4 - tilt}Q${x + side * 4} ${y - 10} ${outer} ${y + 5 + tilt * 0.3}" fill="none" stroke="${mix(hair, "#20141a", 0.5)}" stroke-width="${brow.weight}" stroke-linecap="round" opacity="0.9"/>`;
  };
  return draw(-1) + draw(1);
}

function nose({ build: { nose: { y, width, kind } }, skin }) {
  const shadow = mix(skin, "#8b3a2c", 0.5);
  if (kind === "none") return "";
  if (kind === "dot") return `<path d="M${middle - 1} ${y - 8}q5 6 -2 9" fill="none" stroke="${shadow}" stroke-width="2.6" stroke-linecap="round" opacity="0.8"/>`;
  if (kind === "button") {
    return `<ellipse cx="${middle}" cy="${y}" rx="${width}" ry="10" fill="${mix(skin, "#d96c50", 0.24)}"/><ellipse cx="${middle - 4}" cy="${y - 4}" rx="5" ry="3" fill="#fff" opacity="0.5"/>
      <path d="M${middle - width + 2} ${y + 5}q${width - 2} 8 ${2 * width - 4} 0" fill="none" stroke="${shadow}" stroke-width="2.4" stroke-linecap="round" opacity="0.55"/>`;
  }
  return `<path d="M${middle + 9} ${y - 58}C${middle + 12} ${y - 30} ${middle + 15} ${y - 12} ${middle + width} ${y - 2}" fill="none" stroke="${shadow}" stroke-width="7" opacity="0.16" filter="url(#soft)"/>
    <path d="M${middle - width} ${y - 1}q5 7 10 3q5 4 10 0q5 4 10 -3" fill="none" stroke="${shadow}" stroke-width="2.6" stroke-linecap="round" opacity="0.72"/>
    <ellipse cx="${middle - 2}" cy="${y - 8}" rx="5" ry="8" fill="#fff" opacity="0.3" filter="url(#soft)"/>`;
}

function mouth({ build: { mouth: { y, width, lips } }, expression: { mouth: kind }, skin }) {
  const lip = mix(skin, "#c2414a", 0.34 + 0.3 * lips);
  const edge = mix(lip, "#5e1620", 0.52);
  const w = width;
  const open = (half, drop, rise, hasTeeth) => {
    const shape = `M${middle - half} ${y - rise}Q${middle} ${y - rise + 3} ${middle + half} ${y - rise}C${middle + half * 0.86} ${y + drop} ${middle - half * 0.86} ${y + drop} ${middle - half} ${y - rise}Z`;
    return `<clipPath id="mouth"><path d="${shape}"/></clipPath><path d="${shape}" fill="#541420" stroke="${lip}" stroke-width="${1.5 + 4 * lips}" stroke-linejoin="round"/>
      <g clip-path="url(#mouth)"><ellipse cx="${middle}" cy="${y + drop * 0.86}" rx="${half * 0.62}" ry="${drop * 0.42}" fill="#e2686d"/>
      ${hasTeeth ? `<rect x="${middle - half}" y="${y - rise - 2}" width="${2 * half}" height="${6 + drop * 0.16}" rx="3" fill="#fff"/>` : ""}</g>`;
  };
  if (kind === "laugh") return open(w * 1.14, w * 0.98, 5, true);
  if (kind === "wide") return open(w * 0.94, w * 1.14, 4, true);
  if (kind === "small") return open(w * 0.66, w * 0.62, 1, false);
  if (kind === "pout") {
    return lips > 0.3
      ? `<path d="M${middle - w * 0.56} ${y + 1}Q${middle - w * 0.2} ${y - 9} ${middle} ${y - 5}Q${middle + w * 0.2} ${y - 9} ${middle + w * 0.56} ${y + 1}Q${middle} ${y + 17} ${middle - w * 0.56} ${y + 1}Z" fill="${lip}"/><path d="M${middle - w * 0.5} ${y + 2}Q${middle} ${y - 3} ${middle + w * 0.5} ${y + 2}" fill="none" stroke="${edge}" stroke-width="2.4" stroke-linecap="round"/>`
      : `<path d="M${middle - w * 0.5} ${y + 6}Q${middle} ${y - 6} ${middle + w * 0.5} ${y + 6}" fill="none" stroke="${edge}" stroke-width="3.6" stroke-linecap="round"/>`;
  }
  const line = `<path d="M${middle - w * 0.82} ${y - 2}Q${middle} ${y + w * 0.36} ${middle + w * 0.82} ${y - 2}" fill="none" stroke="${edge}" stroke-width="3.2" stroke-linecap="round"/>`;
  if (lips < 0.3) return line;
  return `<path d="M${middle - w * 0.82} ${y - 2}Q${middle - w * 0.3} ${y - 8 * lips - 2} ${middle} ${y - 3}Q${middle + w * 0.3} ${y - 8 * lips - 2} ${middle + w * 0.82} ${y - 2}Q${middle} ${y + w * 0.36 + 15 * lips} ${middle - w * 0.82} ${y - 2}Z" fill="${lip}"/>${line}
    <ellipse cx="${middle - 3}" cy="${y + w * 0.2 + 6 * lips}" rx="${w * 0.3}" ry="2.2" fill="#fff" opacity="${0.4 * lips}"/>`;
}

function hairBehind(parts) {
  const { hairStyle, build: { width } } = parts;
  const [l, r] = [middle - width, middle + width];
  const line = rim(parts);
  const shapes = {
    long_waves: `<path d="M${l - 26} 250C${l - 36} 92 ${r + 36} 92 ${r + 26} 250C${r + 46} 320 ${r + 14} 366 ${r + 40} 446C${r + 20} 470 ${r - 24} 462 ${r - 34} 440L${l + 34} 440C${l + 24} 462 ${l - 20} 470 ${l - 40} 446C${l - 14} 366 ${l - 46} 320 ${l - 26} 250Z"`,
    bob_cut: `<path d="M${l - 28} 256C${l - 38} 90 ${r + 38} 90 ${r + 28} 256C${r + 38} 318 ${r + 26} 364 ${r + 2} 384L${l - 2} 384C${l - 26} 364 ${l - 38} 318 ${l - 28} 256Z"`,
    twin_tails: `<path d="M${l - 18} 250C${l - 26} 96 ${r + 26} 96 ${r + 18} 250C${r + 22} 300 ${r} 340 ${r - 20} 352L${l + 20} 352C${l} 340 ${l - 22} 300 ${l - 18} 250Z"`,
    sleek_high: `<path d="M${l - 14} 246C${l - 22} 92 ${r + 22} 92 ${r + 14} 246C${r + 14} 290 ${r} 310 ${r - 10} 318L${l + 10} 318C${l} 310 ${l - 14} 290 ${l - 14} 246Z"`,
    hologram_flow: `<path d="M${l - 24} 250C${l - 40} 84 ${r + 40} 84 ${r + 24} 250C${r + 56} 330 ${r + 6} 392 ${r + 66} 470L${r - 30} 452L${l + 30} 452L${l - 66} 470C${l - 6} 392 ${l - 56} 330 ${l - 24} 250Z"`,
    short_tousled: `<path d="M${l - 16} 262C${l - 30} 96 ${r + 30} 96 ${r + 16} 262C${r + 16} 296 ${r} 312 ${r - 12} 316L${l + 12} 316C${l} 312 ${l - 16} 296 ${l - 16} 262Z"`,
    buns: `<path d="M${l - 18} 262C${l - 30} 92 ${r + 30} 92 ${r + 18} 262C${r + 22} 312 ${r + 4} 344 ${r - 14} 352L${l + 14} 352C${l - 4} 344 ${l - 22} 312 ${l - 18} 262Z"`,
  };
  const tail = (side) => `<path d="M${middle + side * (width + 8)} 196C${middle + side * (width + 96)} 180 ${middle + side * (width + 104)} 318 ${middle + side * (width + 56)} 420C${middle + side * (width + 50)} 340 ${middle + side * (width + 26)} 280 ${middle + side * (width + 2)} 236Z" fill="url(#hair)" ${line}/>`;
  const bun = (side) => `<circle cx="${middle + side * (width - 24)}" cy="126" r="44" fill="url(#hair)" ${line}/><path d="M${middle + side * (width - 24) - 22} 116q20 -18 40 -4" fill="none" stroke="#fff" stroke-opacity="0.35" stroke-width="6" stroke-linecap="round"/>`;
  const extra = { twin_tails: tail(-1) + tail(1), buns: bun(-1) + bun(1), sleek_high: `<path d="M${middle - 34} 118C${middle - 62} 34 ${middle + 62} 34 ${middle + 34} 118Z" fill="url(#hair)"/>` }[hairStyle] ?? "";
  return `${extra}${shapes[hairStyle]} fill="url(#hairBack)" ${line}/>`;
}

function hairInFront(parts) {
  const { hairStyle, build: { width, brow } } = parts;
  const [l, r] = [middle - width, middle + width];
  const line = outline(parts);
  const fringe = brow.y - 6;
  const crown = `M${l - 16} 268C${l - 34} 84 ${r + 34} 84 ${r + 16} 268`;
  const fronts = {
    long_waves: `${crown}C${r + 6} 236 ${r - 14} 204 ${r - 52} 176C${r - 90} 196 ${l + 70} ${fringe} ${l + 22} ${fringe + 4}C${l + 6} 226 ${l - 6} 244 ${l - 16} 268Z`,
    bob_cut: `${crown}C${r + 6} 244 ${r} 226 ${r - 12} ${fringe + 2}C${r - 34} ${fringe + 6} ${r - 52} ${fringe - 2} ${r - 66} ${fringe - 18}C${r - 84} ${fringe + 8} ${middle - 20} ${fringe + 12} ${middle - 34} ${fringe - 12}C${middle - 52} ${fringe + 10} ${l + 24} ${fringe + 12} ${l + 10} ${fringe + 6}C${l} 230 ${l - 8} 246 ${l - 16} 268Z`,
    twin_tails: `${crown}C${r + 4} 240 ${r - 6} 220 ${r - 22} ${fringe - 2}C${r - 50} ${fringe + 10} ${middle + 22} ${fringe + 2} ${middle + 6} ${fringe - 34}C${middle - 12} ${fringe + 8} ${l + 46} ${fringe + 12} ${l + 18} ${fringe}C${l + 4} 224 ${l - 6} 242 ${l - 16} 268Z`,
    sleek_high: `${crown}C${r + 2} 236 ${r - 8} 210 ${r - 36} 200C${r - 74} 184 ${middle + 12} 184 ${middle - 22} 176C${middle - 44} 190 ${l + 4} 206 ${l - 16} 268Z`,
    hologram_flow: `${crown}C${r + 4} 236 ${r - 20} 196 ${r - 60} 168C${r - 96} 210 ${l + 66} ${fringe + 4} ${l + 16} ${fringe + 12}C${l + 4} 232 ${l - 6} 248 ${l - 16} 268Z`,
    short_tousled: `M${l - 12} 262C${l - 44} 150 ${l + 6} 84 ${middle - 22} 96C${middle - 4} 66 ${r - 6} 84 ${r - 4} 122C${r + 42} 146 ${r + 26} 220 ${r + 12} 262C${r + 6} 232 ${r - 4} 212 ${r - 18} 196C${r - 52} 216 ${middle + 14} 206 ${middle - 6} 184C${middle - 28} 214 ${l + 42} 214 ${l + 22} 204C${l + 4} 222 ${l - 6} 240 ${l - 12} 262Z`,
    buns: `${crown}C${r + 2} 246 ${r - 6} 232 ${r - 16} ${fringe - 4}C${r - 46} ${fringe + 8} ${middle + 20} ${fringe + 2} ${middle} ${fringe - 30}C${middle - 20} ${fringe + 2} ${l + 46} ${fringe + 8} ${l + 16} ${fringe - 4}C${l + 6} 232 ${l - 2} 246 ${l - 16} 268Z`,
  };
  const side = (way) => `<path d="M${middle + way * (width + 8)} 180C${middle + way * (width + 26)} 300 ${middle + way * (width + 8)} 340 ${middle + way * (width + 16)} 392C${middle + way * (width - 10)} 348 ${middle + way * (width - 6)} 296 ${middle + way * (width - 22)} 186Z" fill="url(#hair)" ${line}/>`;
  const hasLocks = ["long_waves", "hologram_flow", "bob_cut", "twin_tails"].includes(hairStyle);
  return `${hasLocks ? side(-1) + side(1) : ""}<path d="${fronts[hairStyle]}" fill="url(#hair)" ${line}/>
    <path d="M${l + 6} 176C${l + 40} 130 ${r - 44} 124 ${r - 8} 168C${r - 48} 142 ${l + 44} 148 ${l + 6} 176Z" fill="url(#gloss)"/>`;
}

function accessoryBehind({ accessory, secondary, primary }) {
  if (accessory === "halo") return `<ellipse cx="256" cy="98" rx="100" ry="21" fill="none" stroke="${secondary}" stroke-width="16" opacity="0.7" filter="url(#glow)"/><ellipse cx="256" cy="98" rx="100" ry="21" fill="none" stroke="${mix(secondary, "#ffffff", 0.6)}" stroke-width="7"/>`;
  if (accessory === "sphere") return `<circle cx="256" cy="236" r="216" fill="none" stroke="${primary}" stroke-width="3" opacity="0.5"/><ellipse cx="256" cy="236" rx="216" ry="70" fill="none" stroke="${secondary}" stroke-width="3" opacity="0.6"/><ellipse cx="256" cy="236" rx="84" ry="216" fill="none" stroke="${secondary}" stroke-width="2" opacity="0.35"/>`;
  return "";
}

function accessoryInFront({ accessory, secondary, primary, build: { eyes, width } }) {
  const bright = mix(secondary, "#ffffff", 0.45);
  if (accessory === "headset") {
    const cup = (side) => `<rect x="${middle + side * (width + 14) - 19}" y="240" width="38" height="68" rx="17" fill="url(#cloth)"/><rect x="${middle + side * (width + 14) - 8}" y="254" width="16" height="40" rx="8" fill="url(#trim)"/>`;
    return `<path d="M${middle - width - 14} 250C${middle - width - 24} 60 ${middle + width + 24} 60 ${middle + width + 14} 250" fill="none" stroke="url(#cloth)" stroke-width="17" stroke-linecap="round"/>
      <path d="M${middle - width - 14} 214C${middle - width + 4} 118 ${middle - 46} 108 ${middle} 106" fill="none" stroke="#fff" stroke-opacity="0.4" stroke-width="4" stroke-linecap="round"/>
      ${cup(-1)}${cup(1)}<path d="M${middle - width - 12} 306C${middle - width + 2} 356 ${middle - 82} 366 ${middle - 56} 362" fill="none" stroke="#2b2b33" stroke-width="7" stroke-linecap="round"/><circle cx="${middle - 52}" cy="361" r="9" fill="${bright}"/>`;
  }
  if (accessory === "visor") {
    return `<path d="M${middle - width - 10} 196C${middle - 60} 158 ${middle + 60} 158 ${middle + width + 10} 196L${middle + width + 6} 226C${middle + 60} 192 ${middle - 60} 192 ${middle - width - 6} 226Z" fill="${secondary}" opacity="0.85"/>
      <path d="M${middle - width} 200C${middle - 50} 170 ${middle + 20} 166 ${middle + 60} 176" fill="none" stroke="#fff" stroke-opacity="0.75" stroke-width="5" stroke-linecap="round"/>`;
  }
  if (accessory === "glasses") {
    const rim = (side) => `<rect x="${middle + side * eyes.apart - 41}" y="${eyes.y - 36}" width="82" height="70" rx="28" fill="${mix(primary, "#ffffff", 0.4)}" fill-opacity="0.12" stroke="#1f2937" stroke-width="6"/><path d="M${middle + side * eyes.apart - 24} ${eyes.y - 22}l16 -8" stroke="#fff" stroke-opacity="0.7" stroke-width="5" stroke-linecap="round"/>`;
    return `${rim(-1)}${rim(1)}<path d="M${middle - eyes.apart + 41} ${eyes.y - 8}q${eyes.apart - 41} -9 ${2 * (eyes.apart - 41)} 0" fill="none" stroke="#1f2937" stroke-width="6"/>`;
  }
  if (accessory === "crown") {
    return `<path d="M176 146L186 92L220 122L256 74L292 122L326 92L336 146C300 128 212 128 176 146Z" fill="url(#trim)"/><path d="M176 146C212 128 300 128 336 146L334 158C300 140 212 140 178 158Z" fill="${mix(primary, "#000000", 0.15)}"/>
      <circle cx="256" cy="112" r="8" fill="${mix(primary, "#ffffff", 0.4)}"/>`;
  }
  return "";
}

/** The first colour with a share of the second. */
function mix(one, other, share) {
  const parts = (hex) => [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16));
  const [a, b] = [parts(one), parts(other)];
  return `#${a.map((value, index) => Math.round(value + (b[index] - value) * share).toString(16).padStart(2, "0")).join("")}`;
}
