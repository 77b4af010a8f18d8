import { Chip } from '../kit/Chip';
import { DetailSection, InfoRow } from '../kit/DetailSection';
import { formatAriary, formatDateCourte } from '../kit/formats';
import { KpiTile } from '../kit/KpiTile';
import { Name, Num } from '../kit/Num';
import { EMPLOYEE_STATUSES, type Employee, employeeName, employeeStatus } from './employeeRecord';
import { Position } from './Position';
import type { MonthEstimate } from './payroll/monthFigures';

interface EstimateProps {
  month: string;
  estimate: MonthEstimate;
}

/** Who he is, and what he may still be paid this month. */
export function EmployeeIdentity({ employee, month, estimate: { net } }: EstimateProps & { employee: Employee }) {
  const { label, tone } = EMPLOYEE_STATUSES[employeeStatus(employee)];
  const colour = net > 0 ? ' is-brand' : net < 0 ? ' is-success' : '';
  return (
    <section className="card hero">
      <div className="hero__top">
        <p className="is-soft">
          <Position employee={employee} />
        </p>
        <Chip tone={tone}>{label}</Chip>
      </div>
      <h2 className="hero__name">
        <Name>{employeeName(employee)}</Name>
      </h2>
      <div className="hero__balance">
        <span>
          <span className="caps">Reste à payer</span>
          <span className="action__sub">
            <Num>{month}</Num>
          </span>
        </span>
        <Num className={`hero__amount${colour}`}>{formatAriary(net)}</Num>
      </div>
    </section>
  );
}

export const EstimateCard = ({ month, estimate }: EstimateProps) => (
  <section className="stack" aria-label={`Solde estimé · mois ${month}`}>
    <div className="card__head staff__estimate">
      <h2 className="card__title">{`Solde estimé · mois ${month}`}</h2>
      <span className="action__sub">indicatif</span>
    </div>
    <div className="kpis">
      <KpiTile icon="payslip" label="Salaire base" value={formatAriary(estimate.base)} />
      <KpiTile icon="bonus" label="Primes" value={`+ ${formatAriary(estimate.bonuses)}`} />
      <KpiTile icon="cash" label="Avances" value={`− ${formatAriary(estimate.advances)}`} />
      <KpiTile icon="absence" label="Absences" value={`− ${formatAriary(estimate.absences)}`} />
      <KpiTile icon="breakage" label="Déductions" value={`− ${formatAriary(estimate.deductions)}`} />
      <KpiTile icon="rounding" label="Net estimé" value={formatAriary(estimate.net)} />
    </div>
  </section>
);

/** All that is written down about him. */
export function EmployeeFacts({ employee }: { employee: Employee }) {
  const { phone, email, address, emergencyContact, emergencyPhone } = employee;
  return (
    <>
      {(phone || email || address) && (
        <DetailSection title="Coordonnées">
          {phone && <InfoRow icon="call" label="Téléphone" value={<Num>{phone}</Num>} />}
          {email && <InfoRow icon="write" label="Email" value={<Name>{email}</Name>} />}
          {address && <InfoRow icon="address" label="Adresse" value={<Name>{address}</Name>} />}
          {emergencyContact && (
            <InfoRow
              icon="warning"
              label="Contact urgence"
              value={
                <>
                  <Name>{emergencyContact}</Name>
                  {emergencyPhone && ' · '}
                  {emergencyPhone && <Num>{emergencyPhone}</Num>}
                </>
              }
            />
          )}
        </DetailSection>
      )}
      <DetailSection title="Informations RH">
        <InfoRow label="ID" value={employee.id} mono />
        {employee.nationalId && <InfoRow label="CIN" value={employee.nationalId} mono />}
        {employee.hireDate && (
          <InfoRow label="Date d'embauche" value={<Num>{formatDateCourte(employee.hireDate)}</Num>} />
        )}
        {employee.endDate && <InfoRow label="Date de fin" value={<Num>{formatDateCourte(employee.endDate)}</Num>} />}
        <InfoRow label="Salaire de base" value={formatAriary(employee.baseSalary)} mono />
      </DetailSection>
    </>
  );
}

export const EmployeeNotes = ({ employee: { notes } }: { employee: Employee }) =>
  notes?.trim() && (
    <DetailSection title="Notes">
      <p className="staff__notes">
        <Name>{notes}</Name>
      </p>
    </DetailSection>
  );
