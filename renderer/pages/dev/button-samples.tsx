/*
 * Shows buttons in their variants, sizes and special states, then Tabs and Segmented side by side.
 * The buttons carry no handlers, so pressing one changes nothing in this component. Only the two
 * choices at the bottom hold state, each with its own value that is passed back in.
 */
import { ArrowRight, Menu, RefreshCw, Save } from "lucide-react";
import { useState } from "react";
import { Button, type ButtonProps, Card, Segmented, Tabs } from "../../shell/kit/index.ts";
import styles from "./dev.module.css";

/**
 * NonNullable takes undefined out of the optional prop, so each pair must name a real variant. A
 * misspelt one fails to compile, but a variant missing from the list goes unnoticed.
 */
const variants: [NonNullable<ButtonProps["variant"]>, string][] = [
  ["primary", "Enregistrer"],
  ["secondary", "Rafraîchir"],
  ["ghost", "Annuler"],
  ["warning", "Pause"],
  ["danger", "Retirer"],
  ["success", "Activer"],
];
/**
 * Crossed with the six variants this gives 24 buttons, whose keys join both names, as in
 * "primarysm".
 */
const sizes = ["sm", "md", "lg", "xl"] as const;
const places = [
  { value: "info", label: "Informations" },
  { value: "variants", label: "Variantes", mark: "Modifications non enregistrées" },
  { value: "history", label: "Historique", disabled: true },
] as const;

export function ButtonSamples() {
  const [unit, setUnit] = useState<"amount" | "percent">("amount");
  // The type is drawn from the values in places, so an entry added there is accepted here without
  // a second change.
  const [place, setPlace] = useState<(typeof places)[number]["value"]>("info");
  return (
    <Card heading="Button" description="Une seule action principale par écran." actions={<span>variant × size</span>}>
      <div className={styles.buttons}>
        {variants.flatMap(([variant, label]) =>
          sizes.map((size) => (
            <Button key={variant + size} variant={variant} size={size}>
              {label}
            </Button>
          )),
        )}
        <Button disabled>Enregistrer</Button>
        <Button loading icon={Save}>
          Enregistrer
        </Button>
        <Button variant="secondary" icon={ArrowRight} iconPosition="end">
          Suivant
        </Button>
        <div className="row">
          <Button variant="secondary" icon={RefreshCw} title="Rafraîchir" />
          <Button variant="secondary" size="lg" icon={Menu} title="Menu" />
        </div>
      </div>
      <div className="row">
        <Tabs label="Fiche" choices={places} value={place} onValue={setPlace} />
        <Segmented
          label="Unité"
          className="push"
          choices={[
            { value: "amount", label: "XOF" },
            { value: "percent", label: "%" },
          ]}
          value={unit}
          onValue={setUnit}
        />
      </div>
    </Card>
  );
}
