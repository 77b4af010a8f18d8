import { useState } from 'react';
import { useSheetWrite } from '../../journal/useSheetWrite';
import { Button } from '../../kit/Button';
import { Field } from '../../kit/fields/Field';
import { Note } from '../../kit/Note';
import { Name } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SlipSubject } from '../../slips/SlipSubject';
import { changeDispute, type DisputeMode, disputeKind } from './changeDispute';
import { changeSlip, type SlipChangeSheetProps } from './slipChange';

interface LitigeSheetProps extends SlipChangeSheetProps {
  mode: DisputeMode;
}

const TEXTS = {
  set: { title: 'Mettre en litige', button: 'Marquer en litige', failure: 'Mise en litige impossible' },
  resolve: { title: 'Résoudre le litige', button: 'Résoudre le litige', failure: 'Résolution impossible' },
};
const SHORTEST_REASON = 3;

/** Puts a slip in dispute, for a reason, or takes it out again. */
export function LitigeSheet({ mode, ...sheet }: LitigeSheetProps) {
  const { slip } = sheet;
  const { title, button, failure } = TEXTS[mode];
  const kind = disputeKind(mode);
  const { busy, alert, close, write } = useSheetWrite({ ...sheet, failure });
  const [typed, setTyped] = useState('');
  const reason = typed.trim();
  const save = () =>
    write(reason, (press) => changeSlip(press, slip.id, kind, (fresh) => changeDispute(press, fresh, mode, reason)));
  const isSet = mode === 'set';
  return (
    <BottomSheet
      onClose={close}
      title={title}
      initialHeightPct={isSet ? 65 : 50}
      alerte={alert}
      footer={
        <Button
          look="main"
          tone={isSet ? 'warning' : 'success'}
          icon={isSet ? 'warning' : 'tick'}
          busy={busy}
          disabled={isSet && reason.length < SHORTEST_REASON}
          onClick={save}
        >
          {busy ? 'Enregistrement…' : button}
        </Button>
      }
    >
      <SlipSubject slip={slip}>
        {!isSet && slip.litigeReason && (
          <>
            {' · Motif : '}
            <em>
              <Name>{slip.litigeReason}</Name>
            </em>
          </>
        )}
      </SlipSubject>
      {isSet ? (
        <Field
          label="Motif du litige"
          required
          lines={3}
          maxLength={300}
          autoFocus
          placeholder="Ex : Client conteste 2 casiers livrés, à vérifier avec le chauffeur"
          help={`Le bordereau passera en onglet "Litiges" jusqu'à résolution.`}
          value={typed}
          onChange={setTyped}
        />
      ) : (
        <Note
          tone="success"
          text={
            <>
              Le bordereau revient en statut <strong>"En cours"</strong> et reprend son cycle de recouvrement normal.
            </>
          }
        />
      )}
    </BottomSheet>
  );
}
