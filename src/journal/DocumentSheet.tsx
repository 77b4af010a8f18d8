import type { ReactNode } from 'react';
import { Button } from '../kit/Button';
import { BottomSheet, type BottomSheetProps } from '../kit/sheets/BottomSheet';
import { DocumentNews } from './BandeauEnvoiPrecedent';
import type { DocumentSending } from './useDocumentSend';

interface DocumentSheetProps extends Pick<BottomSheetProps, 'title' | 'alerteEntiere' | 'children'> {
  sending: Pick<DocumentSending, 'alert' | 'message' | 'earlier' | 'end' | 'close'>;
  /** Where the user should look, such as "le bordereau". */
  ou: string;
  /** The buttons, as long as there is something to enter. */
  footer: ReactNode;
}

/** A sheet that records a document. Once there is an outcome to read, it only closes. */
export const DocumentSheet = ({ sending, ou, footer, children, ...sheet }: DocumentSheetProps) => (
  <BottomSheet
    onClose={sending.close}
    initialHeightPct={92}
    // An outcome that came late may answer it.
    alerte={sending.message ? undefined : sending.alert}
    footer={
      sending.message ? (
        <Button look="main" onClick={sending.end}>
          Fermer
        </Button>
      ) : (
        footer
      )
    }
    {...sheet}
  >
    <DocumentNews sending={sending} ou={ou} />
    {children}
  </BottomSheet>
);
