/**
 * Describes a star in canvas pixels, which `drawStarGlint` paints in layers: a coloured glow, the
 * rays, then a white core on top. The origin is first moved to the star's centre, so the helpers
 * draw around 0, 0 and each ray needs only an angle. A ray reaches both ways from the centre,
 * which is why four calls give eight points. Saving and restoring keeps the caller's canvas state
 * unchanged.
 */
interface StarGlint {
  x: number;
  y: number;
  /** Half the length of the rays, in pixels. */
  across: number;
  upright: number;
  diagonal: number;
  coreRadius: number;
  alpha: number;
}

/** A bright star with four rays and four short ones between them. */
export function drawStarGlint(context: CanvasRenderingContext2D, { x, y, across, upright, diagonal, coreRadius, alpha }: StarGlint): void {
  context.save();
  // Adds light where layers overlap, so the crossing of the rays gets brighter instead of being
  // covered.
  context.globalCompositeOperation = "lighter";
  context.translate(x, y);

  // A core of 1.1 gives a glow of 4.62; smaller cores stop at 4.5.
  const glowRadius = Math.max(4.5, 4.2 * coreRadius);
  const glow = context.createRadialGradient(0, 0, 0.2, 0, 0, glowRadius);
  glow.addColorStop(0, `rgba(255, 255, 255, ${0.95 * alpha})`);
  glow.addColorStop(0.35, `rgba(253, 230, 138, ${0.62 * alpha})`);
  glow.addColorStop(0.7, `rgba(239, 68, 68, ${0.24 * alpha})`);
  glow.addColorStop(1, "rgba(0, 0, 0, 0)");
  fillDisc(context, glowRadius, glow);

  drawRay(context, 0, across, 1.15, 0.95 * alpha);
  drawRay(context, Math.PI / 2, upright, 1.15, 0.9 * alpha);
  drawRay(context, Math.PI / 4, diagonal, 0.85, 0.7 * alpha);
  drawRay(context, -Math.PI / 4, diagonal, 0.85, 0.7 * alpha);

  fillDisc(context, coreRadius, `rgba(255, 255, 255, ${alpha})`);
  context.restore();
}

function drawRay(context: CanvasRenderingContext2D, angle: number, half: number, width: number, opacity: number): void {
  // A ray shorter than a pixel each way is left out.
  if (half < 1) return;
  context.save();
  context.rotate(angle);
  const light = context.createLinearGradient(-half, 0, half, 0);
  light.addColorStop(0, "rgba(255, 255, 255, 0)");
  light.addColorStop(0.44, "rgba(254, 243, 199, 0.8)");
  light.addColorStop(0.5, "rgb(255, 255, 255)");
  light.addColorStop(0.56, "rgba(254, 243, 199, 0.8)");
  light.addColorStop(1, "rgba(255, 255, 255, 0)");
  context.globalAlpha = opacity;
  context.strokeStyle = light;
  context.lineWidth = width;
  context.beginPath();
  context.moveTo(-half, 0);
  context.lineTo(half, 0);
  context.stroke();
  context.restore();
}

function fillDisc(context: CanvasRenderingContext2D, radius: number, fill: string | CanvasGradient): void {
  context.fillStyle = fill;
  context.beginPath();
  context.arc(0, 0, radius, 0, 2 * Math.PI);
  context.fill();
}
