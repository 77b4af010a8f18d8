import { useMemo, useState } from 'react';
import { Button } from '../../kit/Button';
import { DecimalInput } from '../../kit/fields/DecimalInput';
import { FieldFrame } from '../../kit/fields/Field';
import { vibrate } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { Name } from '../../kit/Num';
import { useScreenState } from '../../kit/screenState';
import { PickerField, PickerSheet } from '../../kit/sheets/PickerSheet';
import { useLatest } from '../../kit/useLatest';
import { AnswerNote, useInView } from '../AnswerNote';
import type { SendState } from '../ficheEditing';
import { normaliserNombreSaisi } from '../typedNumber';
import { createBreakageEntry, isComplete } from './breakageEntry';
import { noteCorrection } from './breakageTexts';
import type { ArticleCasse, EmployeCasse, FicheCasse, LigneCasse } from './casseApi';
import './EditeurCasse.css';

export interface EditeurCasseProps {
  fiche: FicheCasse;
  /** The line that is changed; a new one has none. */
  ligne?: LigneCasse;
  articles: readonly ArticleCasse[];
  employes: readonly EmployeCasse[];
  /** The line was saved or removed. */
  onFait: () => void;
  onAnnuler: () => void;
  onSend: (state: SendState) => void;
}

/** Takes the place of a line's card while the line is entered. */
export function EditeurCasse(props: EditeurCasseProps) {
  const { fiche, ligne, employes, onAnnuler } = props;
  const page = useLatest(props);
  const [entry] = useState(() =>
    createBreakageEntry({
      sheetId: fiche.id,
      line: ligne,
      onSend: (state) => page.current.onSend(state),
      onDone() {
        vibrate(50);
        page.current.onFait();
      },
    }),
  );
  const state = useScreenState(entry.screen);
  const { quantity, employeeId, article, busy, error } = state;
  const [picker, setPicker] = useState<'article' | 'employe'>();
  const editor = useInView<HTMLElement>('start');
  const correction = noteCorrection(quantity);
  const employee = employes.find(({ id }) => String(id) === String(employeeId))?.nom ?? ligne?.employeeName;
  return (
    <section ref={editor} className="card card--pad breakage-editor">
      {ligne ? (
        <h2 className="entry-card__title">
          <Name>{ligne.itemName}</Name>
        </h2>
      ) : (
        <PickerField
          label="Article"
          displayValue={article?.itemName}
          placeholder="Choisir l’article"
          disabled={busy}
          onClick={() => setPicker('article')}
        />
      )}
      <div className="breakage-editor__quantity">
        <FieldFrame large ariaLabel="Quantité cassée">
          {(typed) => (
            <DecimalInput
              {...typed}
              className={correction ? 'field__input num is-brand' : 'field__input num'}
              normaliser={normaliserNombreSaisi}
              placeholder="Quantité"
              value={quantity}
              onChange={(quantity) => entry.enter({ quantity })}
            />
          )}
        </FieldFrame>
        <button
          type="button"
          className={correction ? 'choice tap is-selected' : 'choice tap'}
          aria-pressed={correction !== undefined}
          onClick={entry.toggleCorrection}
        >
          <Icon name="goods-return" />
          <span>Correction</span>
        </button>
      </div>
      {correction && (
        <p className="breakage-editor__note is-brand" role="status">
          <Icon name="undo" size={16} />
          <span>{correction}</span>
        </p>
      )}
      <PickerField
        label="Employé"
        displayValue={employee ?? undefined}
        placeholder="Choisir l’employé"
        disabled={busy}
        onClick={() => setPicker('employe')}
      />
      {error && <AnswerNote key={error} tone="error" text={error} />}
      <div className="buttons">
        {ligne ? (
          <Button look="outline" tone="danger" disabled={busy} onClick={entry.remove}>
            Retirer
          </Button>
        ) : (
          <Button disabled={busy} onClick={onAnnuler}>
            Annuler
          </Button>
        )}
        <Button look="accent" busy={busy} disabled={!isComplete(state)} onClick={entry.save}>
          Enregistrer
        </Button>
      </div>
      {ligne && (
        <Button disabled={busy} onClick={onAnnuler}>
          Fermer
        </Button>
      )}
      <Pickers
        {...props}
        open={picker}
        article={article && articleKey(article)}
        employee={employeeId}
        onClose={() => setPicker(undefined)}
        onArticle={({ itemType, itemId, nom }) => entry.enter({ article: { itemType, itemId, itemName: nom } })}
        onEmployee={(id) => entry.enter({ employeeId: id })}
      />
    </section>
  );
}

const articleKey = ({ itemType, itemId }: Pick<ArticleCasse, 'itemType' | 'itemId'>) => `${itemType}:${itemId}`;

interface PickersProps extends Pick<EditeurCasseProps, 'articles' | 'employes'> {
  open: 'article' | 'employe' | undefined;
  article: string | undefined;
  employee: string;
  onClose: () => void;
  onArticle: (article: ArticleCasse) => void;
  onEmployee: (id: string) => void;
}

function Pickers({ articles, employes, open, article = '', employee, onClose, onArticle, onEmployee }: PickersProps) {
  const articleOptions = useMemo(
    () => articles.map((item) => ({ value: articleKey(item), label: item.nom, sublabel: item.code ?? undefined })),
    [articles],
  );
  const employeeOptions = useMemo(() => employes.map(({ id, nom }) => ({ value: String(id), label: nom })), [employes]);
  return (
    <>
      {open === 'article' && (
        <PickerSheet
          onClose={onClose}
          title="Article"
          searchable
          options={articleOptions}
          value={article}
          onChange={(chosen) => {
            const found = articles.find((item) => articleKey(item) === chosen);
            if (found) onArticle(found);
          }}
        />
      )}
      {open === 'employe' && (
        <PickerSheet
          onClose={onClose}
          title="Employé"
          searchable
          options={employeeOptions}
          value={employee}
          onChange={onEmployee}
        />
      )}
    </>
  );
}
