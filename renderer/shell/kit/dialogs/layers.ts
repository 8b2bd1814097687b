import { useEffectEvent, useLayoutEffect, useSyncExternalStore } from "react";

// What lies over what. One press of Escape closes one layer: the topmost.

const kindsFromBackToFront = ["page", "panel", "dialog", "popup", "keyboard", "lock"] as const;
type LayerKind = (typeof kindsFromBackToFront)[number];

interface Layer {
  kind: LayerKind;
  onEscape: () => void;
}

let openLayers: readonly Layer[] = [];
const watchers = new Set<() => void>();

function changeLayers(layers: readonly Layer[]) {
  openLayers = layers;
  for (const watcher of watchers) watcher();
}

function openLayer(layer: Layer): () => void {
  if (openLayers.length === 0) document.addEventListener("keydown", closeTopmost);
  changeLayers([...openLayers, layer]);
  return () => {
    changeLayers(openLayers.filter((other) => other !== layer));
    if (openLayers.length === 0) document.removeEventListener("keydown", closeTopmost);
  };
}

function closeTopmost(event: KeyboardEvent) {
  if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
  const topmost = openLayers.reduce((top, layer) => (rank(layer) >= rank(top) ? layer : top));
  event.preventDefault();
  event.stopImmediatePropagation();
  topmost.onEscape();
}

const rank = (layer: Layer) => kindsFromBackToFront.indexOf(layer.kind);

/**
 * Takes part in the order of layers while open. A layer that must stay hands in a function that does nothing: it then
 * keeps Escape from what lies below.
 */
export function useLayer(kind: LayerKind, isOpen: boolean, onEscape: () => void): void {
  const takeEscape = useEffectEvent(onEscape);
  // Before the layer is seen: a key that follows at once is meant for it.
  useLayoutEffect(() => {
    if (isOpen) return openLayer({ kind, onEscape: () => takeEscape() });
  }, [kind, isOpen]);
}

/** Whether the lock card lies over everything, so that nothing else may take a key. */
export function useIsLocked(): boolean {
  return useSyncExternalStore(watchLayers, () => openLayers.some((layer) => layer.kind === "lock"));
}

function watchLayers(watcher: () => void) {
  watchers.add(watcher);
  return () => void watchers.delete(watcher);
}
