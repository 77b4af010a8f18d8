import { formatAriary, formatNombre } from '../../kit/formats';
import { Icon } from '../../kit/icons';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { DetailFraisLivraison } from '../../orders/DetailFraisLivraison';
import type { ConversionView } from './confirmState';
import { detailFraisBl } from './conversionAmounts';
import type { ReferencesRead } from './conversionReads';
import '../../orders/orders.css';

interface PackagingTabProps {
  references: ReferencesRead;
  view: ConversionView;
  /** What the fee is made of. */
  isFeeOpen: boolean;
  onFee: () => void;
}

/** The deposits and the fee that follow from what is delivered. */
export function PackagingTab({ references, view, isFeeOpen, onFee }: PackagingTabProps) {
  const { lignes, consigne, frais } = view;
  const detail = references.etat === 'lu' ? detailFraisBl(lignes, references.refs) : null;
  return (
    <>
      {consigne.etat === 'lu' && consigne.lignes.length === 0 && (
        <p className="conversion-none">
          <b>Aucun emballage</b>
          <span>Les emballages sont calculés automatiquement selon les articles</span>
        </p>
      )}
      {consigne.etat === 'lu' && consigne.lignes.length > 0 && (
        <ul>
          {consigne.lignes.map(({ bottleId, bottle, crateId, crate, quantity, unitPrice, totalPrice }) => (
            <li key={bottleId ?? crateId} className="conversion-deposit">
              <Icon name={bottleId ? 'packaging' : 'crate'} />
              <span className="conversion-deposit__text">
                <Name>{(bottle ?? crate)?.designation || '—'}</Name>
                <span className="action__sub">
                  <span>{bottleId ? 'Bouteille' : 'Casier'}</span>
                  {' · '}
                  <Num>{`${formatNombre(quantity, 2)} × ${formatAriary(unitPrice)}`}</Num>
                </span>
              </span>
              <b>
                <Num>{formatAriary(totalPrice)}</Num>
              </b>
            </li>
          ))}
          <li className="conversion-deposit conversion-deposit--total">
            <span className="conversion-deposit__text">Total consigne</span>
            <b>
              <Num>{formatAriary(consigne.total)}</Num>
            </b>
          </li>
        </ul>
      )}
      {frais.etat === 'lu' && frais.montant > 0 && detail && (
        <section>
          <h3 className="caps">Frais de livraison</h3>
          <DetailFraisLivraison
            info={detail}
            fee={frais.montant}
            label={detail.label}
            open={isFeeOpen}
            onToggle={onFee}
          />
        </section>
      )}
      {frais.etat === 'lu' && frais.differe && lignes.length > 0 && (
        <Note
          tone="info"
          text={`Frais de livraison recalculés sur les quantités livrées (zone et mode actuels du client) : ${formatAriary(frais.montant)} au lieu de ${formatAriary(frais.duBc)} sur le BC. Le BL et le BC enregistreront ${formatAriary(frais.montant)}.`}
        />
      )}
    </>
  );
}
