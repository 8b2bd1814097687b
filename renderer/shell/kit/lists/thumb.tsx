import { Package } from "lucide-react";
import { useState } from "react";
import { localImageSrc } from "../../format.ts";
import { classNames } from "../class-names.ts";
import type { Icon } from "../icon.ts";

interface ThumbProps {
  /** A stored image path; without one, or when it can't be shown, the icon stands in. */
  image?: string | null;
  /** Is tried before the icon, such as the product's image after that of its variant. */
  fallbackImage?: string | null;
  alt?: string;
  /** What screen readers call the icon. */
  missingLabel?: string;
  icon?: Icon;
  /** A name whose first letter stands in instead of the icon. */
  initialOf?: string;
  className?: string;
}

export function Thumb(props: ThumbProps) {
  const { image, fallbackImage, alt = "", missingLabel, icon: StandIn = Package, initialOf, className } = props;
  const [broken, setBroken] = useState<readonly string[]>([]);
  const source = [image, fallbackImage].map(localImageSrc).find((one) => one !== null && !broken.includes(one));
  const icon = <StandIn className="icon" {...(missingLabel && { role: "img", "aria-label": missingLabel })} />;
  const standIn = initialOf ? <b>{[...initialOf][0]?.toUpperCase()}</b> : icon;
  return (
    <span className={classNames("thumb", className)}>
      {source ? (
        <img
          src={source}
          alt={alt}
          loading="lazy"
          decoding="async"
          draggable={false}
          onError={() => setBroken([...broken, source])}
        />
      ) : (
        standIn
      )}
    </span>
  );
}
