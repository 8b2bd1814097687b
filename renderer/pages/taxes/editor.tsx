// What the editors of rates and of categories have in common.
import { type ReactNode, useEffect, useRef } from "react";
import { taxCodePattern } from "../../../shared/pricing/taxes.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { FieldError } from "../../shell/errors.ts";
import type { FormFieldProps } from "../../shell/form-fields.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { useFormFocus } from "../../shell/hooks/use-form-focus.ts";
import { Button, Field, Section, submitOnly } from "../../shell/kit/index.ts";
import styles from "./taxes.module.css";

export interface EditingProps {
  failure: Failure;
  /** Loads the taxes again after a change. A failure of that is shown by the page. */
  reload: () => Promise<unknown>;
}

interface EditorProps {
  /** Counts the times that a record or an empty form was asked for. */
  openings: number;
  of: "rates" | "categories";
  /** The form edits a stored record, not a new one. */
  isStored: boolean;
  isSaving: boolean;
  name: FormFieldProps;
  code: FormFieldProps;
  onSave: () => void;
  onClear: () => void;
  /** The fields that follow name and code. */
  children: ReactNode;
}

export function Editor({ openings, of, isStored, isSaving, name, code, onSave, onClear, children }: EditorProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const section = useRef<HTMLElement>(null);
  useFormFocus(section, openings);
  useEffect(() => {
    // It stands under its list, where a long list would hide it.
    if (openings > 0) section.current?.scrollIntoView({ block: "nearest" });
  }, [openings]);
  const canSave = can(isStored ? "taxes.update" : "taxes.create");
  const title = t(`taxes.${of}.${isStored ? "editTitle" : "newTitle"}`);
  return (
    <Section ref={section} heading={title} description={t(`taxes.${of}.editorDescription`)}>
      <form className="stack" aria-label={title} onSubmit={submitOnly(onSave)}>
        <fieldset className="form-grid four" disabled={!canSave}>
          <Field className="double" label={t(`taxes.${of}.name`)} required maxLength={120} {...name} />
          <Field
            className={styles.code}
            label={t(`taxes.${of}.code`)}
            keyboard="code"
            required
            maxLength={40}
            {...code}
            onValue={(text) => code.onValue(text.toUpperCase())}
          />
          {children}
        </fieldset>
        <div className="row">
          <Button type="button" variant="ghost" className="push" disabled={isSaving} onClick={onClear}>
            {t("common.actions.clear")}
          </Button>
          <Button disabled={!canSave} loading={isSaving}>
            {t(`taxes.${of}.${isStored ? "update" : "create"}`)}
          </Button>
        </div>
      </form>
    </Section>
  );
}

/** The service refuses such a code too, but without saying which field is wrong. */
export function checkCode({ name, value }: FormFieldProps, t: Translate): void {
  if (!taxCodePattern.test(value.trim().toUpperCase())) throw new FieldError(name, t("taxes.invalidCode"));
}
