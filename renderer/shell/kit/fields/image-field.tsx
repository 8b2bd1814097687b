import { ImageIcon, Trash2 } from "lucide-react";
import { type ChangeEvent, type ReactNode, useId, useRef, useState } from "react";
import { imageTypes } from "../../../../shared/catalog/image-limits.ts";
import { bytesOfDataUrl, hasTooManyPixels, imageTypeOf } from "../../../../shared/catalog/image-pixels.ts";
import { useI18n } from "../../contexts/i18n.tsx";
import { Button } from "../actions/button.tsx";
import { Thumb } from "../lists/thumb.tsx";

interface ImageFieldProps {
  /** Says what the button does, such as "Choisir une image". */
  chooseLabel: string;
  removeLabel?: string;
  hint?: ReactNode;
  error?: ReactNode;
  /** A stored path or a chosen image; absent when there is none. */
  image?: string | null;
  /** False where the image already stands elsewhere, such as in a summary. */
  showsImage?: boolean;
  accept?: string;
  disabled?: boolean;
  /** Turns a file down before it is read. */
  admits?: (file: File) => boolean;
  /** For a form that must not be sent while its image is being read. */
  onReading?: (isReading: boolean) => void;
  /** The chosen file and its content as a data URL. */
  onImage: (dataUrl: string, file: File) => void;
  onUnreadable?: () => void;
  onRemove?: () => void;
}

export function ImageField({
  chooseLabel,
  removeLabel,
  hint,
  error: givenError,
  image,
  showsImage = true,
  accept = imageTypes.join(),
  disabled,
  admits,
  onReading,
  onImage,
  onUnreadable,
  onRemove,
}: ImageFieldProps) {
  const { t } = useI18n();
  const errorId = useId();
  const input = useRef<HTMLInputElement>(null);
  const newestFile = useRef<File | null>(null);
  const [problem, setProblem] = useState<"common.hugeImage" | "services.imageInvalid" | null>(null);
  const error = givenError ?? (problem && t(problem));

  /** A read of any other file ends without effect. */
  function waitFor(file: File | null) {
    setProblem(null);
    newestFile.current = file;
    onReading?.(file !== null);
  }

  async function choose(event: ChangeEvent<HTMLInputElement>) {
    const file = event.target.files?.[0];
    // Emptied, so that the same file can be chosen again after it was removed or changed.
    event.target.value = "";
    if (!file) return;
    if (admits && !admits(file)) return waitFor(null);
    waitFor(file);
    const dataUrl = await readDataUrl(file);
    if (newestFile.current !== file) return;
    waitFor(null);
    if (dataUrl === null) onUnreadable?.();
    else if (!imageTypeOf(bytesOfDataUrl(dataUrl))) setProblem("services.imageInvalid");
    // The page would freeze while it draws such an image.
    else if (hasTooManyPixels(bytesOfDataUrl(dataUrl))) setProblem("common.hugeImage");
    else onImage(dataUrl, file);
  }

  function remove() {
    waitFor(null);
    onRemove?.();
  }

  return (
    <div className="image-field">
      {showsImage && <Thumb image={image} icon={ImageIcon} className="photo" />}
      <div>
        <div className="row">
          <Button
            type="button"
            variant="secondary"
            size="sm"
            icon={ImageIcon}
            disabled={disabled}
            aria-describedby={error ? errorId : undefined}
            onClick={() => input.current?.click()}
          >
            {chooseLabel}
          </Button>
          {image && onRemove && (
            <Button type="button" variant="danger" size="sm" icon={Trash2} disabled={disabled} onClick={remove}>
              {removeLabel ?? t("common.actions.remove")}
            </Button>
          )}
        </div>
        {hint && <small>{hint}</small>}
        {error && (
          <small id={errorId} role="alert">
            {error}
          </small>
        )}
      </div>
      <input ref={input} type="file" accept={accept} hidden onChange={choose} aria-label={chooseLabel} />
    </div>
  );
}

/** Null when the file can't be read any more. */
export function readDataUrl(file: File): Promise<string | null> {
  const { promise, resolve } = Promise.withResolvers<string | null>();
  const reader = new FileReader();
  reader.onload = () => resolve(typeof reader.result === "string" ? reader.result : null);
  reader.onerror = () => resolve(null);
  reader.readAsDataURL(file);
  return promise;
}
