/*
 * Reads a picked image file and hands the caller either its data URL or the label key of a
 * problem. Starting an import records the file under its kind in a shared map, then checks type
 * and size, reads the file and tries to decode it. The result is delivered only while the map
 * still holds that same file, so replacing, cancelling or unmounting silences an import without
 * stopping its work.
 */
import { useEffect, useRef, useState } from "react";
import {
  maxMobileMoneyQrCodeBytes,
  mobileMoneyQrCodeDataUrlError,
  mobileMoneyQrCodeMimeTypes,
} from "../../../../shared/settings/mobile-money-config.ts";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { readDataUrl } from "../../../shell/kit/index.ts";

type ImageKind = "icon" | "qr";
type ImportResult = { dataUrl: string } | { problem: LabelKey };

const invalid: ImportResult = { problem: "settings.pos.mobileMoney.invalidImage" };
const tooLarge: ImportResult = { problem: "settings.pos.mobileMoney.fileTooLarge" };

/** The images of one network that are being read. An import that is replaced or cancelled ends without effect. */
export function useImageImports(onResult: (kind: ImageKind, result: ImportResult) => void) {
  const running = useRef(new Map<ImageKind, File>());
  const [isImporting, setImporting] = useState(false);
  useEffect(() => () => running.current.clear(), []);

  function cancel(...kinds: ImageKind[]) {
    for (const kind of kinds) running.current.delete(kind);
    // Cancelling "qr" while "icon" is still being read leaves one entry, so the flag stays true.
    setImporting(running.current.size > 0);
  }

  async function start(kind: ImageKind, file: File) {
    running.current.set(kind, file);
    setImporting(true);
    const result = await importImage(file);
    // Compares the File object, not the kind: if B has replaced A under "qr", A's late result
    // finds B here and is dropped without touching B's entry.
    if (running.current.get(kind) !== file) return;
    cancel(kind);
    onResult(kind, result);
  }
  return { isImporting, start, cancel };
}

async function importImage(file: File): Promise<ImportResult> {
  // Type and size are checked first, so that a file refused by them is not read at all.
  if (!mobileMoneyQrCodeMimeTypes.some((type) => type === file.type)) return invalid;
  if (file.size > maxMobileMoneyQrCodeBytes) return tooLarge;
  const dataUrl = await readDataUrl(file);
  if (dataUrl === null) return invalid;
  const error = mobileMoneyQrCodeDataUrlError(dataUrl);
  if (error) return error === "TOO_LARGE" ? tooLarge : invalid;
  return (await canDecodeImage(dataUrl)) ? { dataUrl } : invalid;
}

function canDecodeImage(dataUrl: string): Promise<boolean> {
  const image = new Image();
  image.src = dataUrl;
  return image.decode().then(
    () => image.naturalWidth > 0 && image.naturalHeight > 0,
    () => false,
  );
}
