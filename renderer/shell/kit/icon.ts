import type { ComponentType } from "react";

/** A drawing that takes the colour of the text beside it: any icon of lucide-react, or a component of our own. */
export type Icon = ComponentType<{ className?: string }>;
