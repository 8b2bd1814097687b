/*
 * Opens the kit's dialogs and a popup from a row of buttons. One state value says which dialog is
 * open, while the menu popup has its own flag, and the question goes through ask, which is awaited
 * rather than rendered. SampleForm is a dialog that opens further layers on top of itself: a popup
 * and the same question.
 */
import { MoreHorizontal, ShieldAlert } from "lucide-react";
import { useRef, useState } from "react";
import {
  ask,
  Button,
  Card,
  ConfirmDialog,
  Field,
  Modal,
  Popup,
  SelectField,
  TypedConfirmation,
} from "../../shell/kit/index.ts";

/**
 * A single value for three dialogs, so two of them cannot be open at once. Null means that none
 * is.
 */
type Sample = "form" | "typed" | "busy" | null;

export function DialogSamples() {
  const [open, setOpen] = useState<Sample>(null);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const [answer, setAnswer] = useState("");
  // Popup gets this ref as its anchor, so it has to stay on the button that opens the menu.
  const menuButton = useRef<HTMLButtonElement>(null);
  const close = () => setOpen(null);

  // Leaves the open state alone. SampleForm also receives this function, and its form therefore
  // stays open behind the question.
  async function disable() {
    const isSure = await ask({
      title: "Désactiver le produit",
      text: "Huile végétale 1 L ne sera plus disponible comme produit actif après sauvegarde.",
      tone: "danger",
    });
    // Both outcomes are non-empty texts, so the output appears after the first answer and from
    // then on shows the latest one. The starting "" keeps it away until then.
    setAnswer(isSure ? "Oui" : "Non");
  }

  // Confirming and cancelling both just close the dialog; nothing is deleted or archived. The busy
  // dialog never leaves its busy state, which is why it contains a button of its own that calls
  // close directly.
  return (
    <Card heading="Modal, ask, Popup" actions={answer && <output>{answer}</output>}>
      <div className="row">
        <Button variant="secondary" onClick={() => setOpen("form")}>
          Formulaire
        </Button>
        <Button variant="secondary" onClick={disable}>
          Question
        </Button>
        <Button variant="secondary" onClick={() => setOpen("typed")}>
          Nom à taper
        </Button>
        <Button variant="secondary" onClick={() => setOpen("busy")}>
          Occupé
        </Button>
        <Button
          ref={menuButton}
          variant="secondary"
          icon={MoreHorizontal}
          title="Menu"
          aria-expanded={isMenuOpen}
          onClick={() => setMenuOpen(!isMenuOpen)}
        />
      </div>
      <Popup open={isMenuOpen} anchor={menuButton} onClose={() => setMenuOpen(false)}>
        <Button variant="ghost" onClick={() => setMenuOpen(false)}>
          Fermer le menu
        </Button>
      </Popup>
      <SampleForm open={open === "form"} onClose={close} onQuestion={disable} />
      <TypedConfirmation
        open={open === "typed"}
        message="Supprimer le rôle Caissier retirera ses permissions à 3 personnes."
        expected="Caissier"
        label="Nom du rôle"
        danger
        onConfirm={close}
        onCancel={close}
      />
      <ConfirmDialog
        open={open === "busy"}
        title="Archiver la promotion"
        tone="warning"
        busy
        onConfirm={close}
        onCancel={close}
      >
        Un dialogue au travail ne se ferme pas.{" "}
        <Button size="sm" variant="secondary" onClick={close}>
          Terminer
        </Button>
      </ConfirmDialog>
    </Card>
  );
}

/**
 * Submitting runs the same callback as closing, so the form sends nothing. The component stays
 * mounted while its dialog is closed, and the typed name is therefore still in its state at the
 * next opening.
 */
function SampleForm({ open, onClose, onQuestion }: { open: boolean; onClose: () => void; onQuestion: () => void }) {
  const [name, setName] = useState("");
  const [isListOpen, setListOpen] = useState(false);
  const listButton = useRef<HTMLButtonElement>(null);
  // An HTML button inside a form submits it unless told otherwise, hence type="button" on those
  // that cancel, open the list or ask the question. Without it, such a press could submit and
  // close the form.
  return (
    <Modal
      open={open}
      title="Nouveau client"
      icon={ShieldAlert}
      onClose={onClose}
      onSubmit={onClose}
      footer={
        <>
          <Button type="button" variant="secondary" onClick={onClose}>
            Annuler
          </Button>
          <Button>Créer le client</Button>
        </>
      }
    >
      <div className="form-grid two">
        <Field label="Nom" required value={name} onValue={setName} autoFocus />
        <Field label="Téléphone" type="tel" defaultValue="" />
        <Field label="Email" type="email" defaultValue="" />
        <SelectField label="Type">
          <option>Particulier</option>
          <option>Entreprise</option>
        </SelectField>
      </div>
      <div className="row">
        <Button ref={listButton} type="button" variant="secondary" size="sm" onClick={() => setListOpen(true)}>
          Catégorie
        </Button>
        <Button type="button" variant="danger" size="sm" onClick={onQuestion}>
          Désactiver
        </Button>
      </div>
      <Popup open={isListOpen} anchor={listButton} onClose={() => setListOpen(false)}>
        Boissons
      </Popup>
    </Modal>
  );
}
