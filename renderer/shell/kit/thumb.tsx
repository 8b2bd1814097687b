import { Package } from "lucide-react";
import { useState } from "react";
import { localImageSrc } from "../format.ts";
import { classNames } from "./class-names.ts";
import type { Icon } from "./icon.ts";

interface ThumbProps {
  /** A stored image path; without one, or when it can't be shown, the icon stands in. */
  image?: string | null;
  alt?: string;
  icon?: Icon;
  className?: string;
}

export function Thumb({ image, alt = "", icon: StandIn = Package, className }: ThumbProps) {
  const source = localImageSrc(image);
  const [broken, setBroken] = useState<string | null>(null);
  return (
    <span className={classNames("thumb", className)}>
      {source && source !== broken ? (
        <img src={source} alt={alt} loading="lazy" draggable={false} onError={() => setBroken(source)} />
      ) : (
        <StandIn className="icon" />
      )}
    </span>
  );
}
