import { formatAriary } from '../kit/formats';
import type { RoleIcone } from '../kit/icones';
import { Nom, Num } from '../kit/Num';
import { Echeance, Jours, LigneMontant, ListeCourte, Puce, SectionTableau } from './blocs';
import { type DetteDetail, type DetteResume, joursEntiers } from './donnees';
import { LIBELLES } from './libelles';

const { debts, overview } = LIBELLES;

interface CarteDettesProps {
  titre: string;
  icone: RoleIcone;
  dettes: DetteResume;
  /** Customers' debts tell how many days they are late. */
  clients?: boolean;
}

export function CarteDettes({ titre, icone, dettes, clients = false }: CarteDettesProps) {
  const { thirtyDays, sixtyDays, ninetyDays, overNinetyDays } = dettes.byAge;
  return (
    <SectionTableau titre={titre} icone={icone}>
      <dl className="tableau__boites">
        <Part label={debts.total} montant={dettes.total} />
        <Part label={debts.overdue} montant={dettes.overdue} ton="brand" />
        <Part label={debts.pending} montant={dettes.pending} ton="warning" />
      </dl>
      <h3 className="tableau__sous-titre">{debts.agingBreakdown}</h3>
      <dl className="tableau__ages">
        <Part label={debts.thirtyDays} montant={thirtyDays} />
        <Part label={debts.sixtyDays} montant={sixtyDays} />
        <Part label={debts.ninetyDays} montant={ninetyDays} />
        <Part label={debts.overNinetyDays} montant={overNinetyDays} ton="brand" />
      </dl>
      <ListeCourte
        vide={overview.noData}
        lignes={dettes.details.map((dette) => (
          <LigneDette key={dette.id} {...dette} daysLate={clients ? dette.daysLate : 0} />
        ))}
      />
    </SectionTableau>
  );
}

function Part({ label, montant, ton }: { label: string; montant?: number; ton?: 'brand' | 'warning' }) {
  return (
    <div className={ton ? `tableau__part tableau__part--${ton}` : 'tableau__part'}>
      <dt>{label}</dt>
      <dd className={montant ? undefined : 'is-off'}>
        <Num>{formatAriary(montant)}</Num>
      </dd>
    </div>
  );
}

/** A status that is not here is shown as it came. */
const PUCES_DETTE = new Map([
  ['overdue', <Puce ton="retard">{debts.overdueStatus}</Puce>],
  ['pending', <Puce ton="attente">{debts.pendingStatus}</Puce>],
  ['partial', <Puce ton="attente">{debts.partialStatus}</Puce>],
]);

function LigneDette({ name, amount, dueDate, daysLate, status }: DetteDetail) {
  const jours = joursEntiers(daysLate);
  const detail = (
    <>
      <Echeance date={dueDate} />
      {jours > 0 && ' · '}
      {jours > 0 && <Jours nombre={jours} />}
    </>
  );
  const puce = PUCES_DETTE.get(status) ?? <Puce ton="neutre">{status}</Puce>;
  return <LigneMontant nom={<Nom>{name}</Nom>} montant={amount} detail={detail} puce={puce} />;
}
