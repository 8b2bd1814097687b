/*
 * Shows the kit's input fields filled with sample values, and below them one field for each touch
 * keyboard. Some fields are driven by state in FieldSamples, and the rest start from a default
 * value and look after themselves. Nothing is saved or sent, so the state lasts only as long as
 * the component is mounted.
 */
import { Barcode } from "lucide-react";
import { useState } from "react";
import {
  AmountField,
  Button,
  Card,
  Check,
  DateField,
  Field,
  ImageField,
  QuantityField,
  SearchField,
  SelectField,
  Switch,
  TextAreaField,
} from "../../shell/kit/index.ts";
import { readWholeNumber } from "../../shell/typed-numbers.ts";

export function FieldSamples() {
  const [query, setQuery] = useState("");
  const [name, setName] = useState("Huile végétale 1 L");
  const [message, setMessage] = useState("Merci de votre achat.");
  // Kept as the typed text and not as a number, so that a half-typed or empty entry can stay on
  // screen. It is read again on each render: 480 lies within 1 to 1440, while 1500 does not, and
  // the resulting fault becomes the field's error.
  const [minutes, setMinutes] = useState("480");
  // A text as well, since a number would lose any leading zeros of a code.
  const [code, setCode] = useState("618000301");
  // Date and time joined by a T, without a time zone.
  const [start, setStart] = useState("2026-12-26T07:42");
  // Null means that no image is chosen, and removing the image goes back to it.
  const [image, setImage] = useState<string | null>(null);
  const [isChosen, setChosen] = useState(true);
  // The error on the price is fixed and stays whatever is typed, in order to show how a faulty
  // field looks. The first check likewise has a fixed, partly chosen state; only the switch
  // follows isChosen.
  return (
    <Card heading="Field, AmountField, QuantityField, DateField, SelectField, TextAreaField">
      <div className="form-grid two">
        <SearchField
          className="wide"
          label="Recherche produits"
          placeholder="Rechercher par nom, SKU ou code-barres..."
          value={query}
          onValue={setQuery}
        />
        <Field label="Nom" required value={name} onValue={setName} />
        <SelectField label="Fournisseur" defaultValue="port">
          <option value="port">Grossiste du Port</option>
          <option value="none">Sans fournisseur</option>
        </SelectField>
        <QuantityField
          label="Verrouillage"
          unit="min"
          hint="De 1 à 1440 minutes"
          value={minutes}
          error={readWholeNumber(minutes, { min: 1, max: 1440, invalid: "De 1 à 1440" }).fault}
          onValue={setMinutes}
        />
        <AmountField
          label="Prix vente"
          required
          currency="XOF"
          defaultValue="12,345"
          error="Prix vente doit être un montant valide."
        />
        <Field label="Mot de passe" type="password" defaultValue="motdepasse" />
        <Field
          label="Code-barres"
          keyboard="code"
          value={code}
          onValue={setCode}
          action={<Button type="button" variant="ghost" icon={Barcode} title="Générer" />}
        />
        <DateField label="Début" withTime value={start} onValue={setStart} />
        <Field label="Référence" disabled defaultValue="Z-20261226-0742-5813" />
        <TextAreaField
          label="Message du reçu"
          hint="Imprimé au bas de chaque reçu"
          rows={2}
          value={message}
          onValue={(text) => setMessage(text.trim())}
        />
        <ImageField
          chooseLabel="Choisir une image"
          hint="L’image sera copiée localement."
          image={image}
          onImage={setImage}
          onRemove={() => setImage(null)}
        />
        <Check label="Tous les produits" hint="2 sur 8 sont choisis" some />
        <Switch label="Clavier tactile" hint="Pour les champs de saisie" checked={isChosen} onCheck={setChosen} />
      </div>
    </Card>
  );
}

/**
 * Each name serves as key, label and keyboard, so it must be unique and one that Field knows. "as
 * const" keeps the names literal for that prop.
 */
const keyboards = ["text", "numeric", "integer", "phone", "email", "code", "password"] as const;

export function KeyboardSamples() {
  return (
    <Card heading="TouchKeyboard" description="Chaque champ ouvre les touches qu’il lui faut.">
      <div className="row">
        {keyboards.map((keyboard) => (
          <Field key={keyboard} label={keyboard} keyboard={keyboard} defaultValue="" />
        ))}
      </div>
    </Card>
  );
}
