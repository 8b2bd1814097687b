// The print service names papers by their size: "iso_a4_210x297mm", "custom_max_80x3000mm".
import type { Size } from "../desktop.ts";

export function sizeOfMedia(media: string): Size | null {
  const [, width, height, unit] = /_([\d.]+)x([\d.]+)(mm|in)$/.exec(media) ?? [];
  if (!width || !height) return null;
  const microns = unit === "mm" ? 1000 : 25_400;
  return { width: Math.round(Number(width) * microns), height: Math.round(Number(height) * microns) };
}

/** The name to ask for. Null when the driver lacks the size: the service would take its default paper without a word. */
export function mediaFor(offered: readonly string[], wanted: Size): string | null {
  const limit = (name: string) => sizeOfMedia(offered.find((media) => media.startsWith(name)) ?? "");
  const [smallest, largest] = [limit("custom_min_"), limit("custom_max_")];
  if (smallest && largest && holds(wanted, smallest) && holds(largest, wanted)) {
    return `custom_orvela_${(wanted.width / 1000).toFixed(2)}x${(wanted.height / 1000).toFixed(2)}mm`;
  }
  const papers = offered.filter((media) => !/^custom_(min|max)_/.test(media));
  return papers.find((media) => isClose(sizeOfMedia(media), wanted)) ?? null;
}

const holds = (outer: Size, inner: Size) => outer.width >= inner.width && outer.height >= inner.height;

const isClose = (paper: Size | null, wanted: Size) =>
  paper !== null && Math.abs(paper.width - wanted.width) <= 1000 && Math.abs(paper.height - wanted.height) <= 1000;
