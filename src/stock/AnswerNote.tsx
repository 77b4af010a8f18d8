import { useEffect, useRef } from 'react';
import { vibrate } from '../kit/gestures';
import { Note, type NoteProps } from '../kit/Note';

/** The ref of what has just come onto the page, perhaps below what is seen of it. "start" gives it all the room there is. */
export function useInView<Shown extends HTMLElement>(block: 'start' | 'nearest') {
  const shown = useRef<Shown>(null);
  useEffect(() => {
    shown.current?.scrollIntoView({ block });
  }, [block]);
  return shown;
}

/** Why a press did nothing. It may stand below the field that the user looks at. With another `key` it is another answer. */
export function AnswerNote(note: NoteProps) {
  useEffect(() => vibrate(80), []);
  const shown = useInView<HTMLDivElement>('nearest');
  return <Note ref={shown} className="entry-answer" {...note} />;
}
