/*
 * Renders fixed samples of the kit's messages: badges in five tones, notices, an error line,
 * toasts and empty states. There is no state, no data and no handler here, so the buttons inside
 * the samples show their look and do nothing when pressed. The texts are written in place in
 * French and don't go through the translations, so the language of the I18nProvider doesn't change
 * them.
 */
import { CloudOff, Package } from "lucide-react";
import { Badge, Button, Card, classNames, EmptyState, ErrorLine, Notice, Toast } from "../../shell/kit/index.ts";
import styles from "./dev.module.css";

/**
 * Takes no props, so a sample is changed here and not by the caller. Components without a tone,
 * such as the first Badge and the last Toast, show the kit's default look beside the toned ones.
 */
export function MessageSamples() {
  // The fragment hands the card and the pair of cards to the parent as two siblings, so the
  // parent's own layout sets the space between them.
  return (
    <>
      <Card heading="Badge, Notice, Toast">
        <div className="stack">
          <div className="row">
            <Badge>Fermé</Badge>
            <Badge tone="info">En attente</Badge>
            <Badge tone="success">Actif</Badge>
            <Badge tone="warning" title="Il reste 4 pièces, le seuil est de 10">
              Stock faible
            </Badge>
            <Badge tone="danger">Rupture</Badge>
          </div>
          <Notice title="Préférence UI uniquement">Cette section ne modifie pas la logique de vente.</Notice>
          <Notice tone="success">Aucun écart détecté.</Notice>
          <Notice
            tone="warning"
            action={
              <Button variant="secondary" size="sm">
                Actualiser les tarifs
              </Button>
            }
          >
            Le prix du service a changé. Actualisez le service au tarif enregistré avant de continuer.
          </Notice>
          <ErrorLine
            action={
              <Button variant="secondary" size="sm">
                Réessayer
              </Button>
            }
          >
            La sauvegarde de sécurité du panier a échoué.
          </ErrorLine>
          <div className={classNames("row", styles.toasts)}>
            <Toast tone="good">Produit sauvegardé.</Toast>
            <Toast tone="bad">Sauvegarde impossible.</Toast>
            <Toast>Liste actualisée.</Toast>
          </div>
        </div>
      </Card>
      <div className="halves">
        <Card>
          <EmptyState icon={Package} title="Aucun produit visible">
            Changez de catégorie ou recherchez un autre terme.
          </EmptyState>
        </Card>
        <Card>
          <EmptyState
            icon={CloudOff}
            title="Tableau de bord indisponible"
            action={<Button variant="secondary">Réessayer</Button>}
          >
            Le service n’a pas répondu.
          </EmptyState>
        </Card>
      </div>
    </>
  );
}
