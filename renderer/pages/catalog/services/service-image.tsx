import { ConciergeBell } from "lucide-react";
import { Thumb } from "../../../shell/kit/index.ts";

interface ServiceImageProps {
  imagePath: string | null;
  name: string;
  className?: string;
  /** The name stands beside the image, so screen readers skip it. */
  decorative?: boolean;
}

export function ServiceImage({ imagePath, name, className, decorative = false }: ServiceImageProps) {
  return <Thumb image={imagePath} alt={decorative ? "" : name} icon={ConciergeBell} className={className} />;
}
