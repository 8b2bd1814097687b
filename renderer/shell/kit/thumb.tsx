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
  /** A name whose first letter stands in instead of the icon. */
  initialOf?: string;
  className?: string;
}

export function Thumb({ image, alt = "", icon: StandIn = Package, initialOf, className }: ThumbProps) {
  const source = localImageSrc(image);
  const [broken, setBroken] = useState<string | null>(null);
  const standIn = initialOf ? <b>{[...initialOf][0]?.toUpperCase()}</b> : <StandIn className="icon" />;
  return (
    <span className={classNames("thumb", className)}>
      {source && source !== broken ? (
        <img src={source} alt={alt} loading="lazy" draggable={false} onError={() => setBroken(source)} />
      ) : (
        standIn
      )}
    </span>
  );
}
