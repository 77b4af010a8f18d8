import { useEffect, useState } from 'react';
import { localDayKey } from '../kit/days';
import { platform } from '../link/platform';

/**
 * Today, and the day that the user has moved to. Today stays past midnight as long as the agenda is looked at: nothing moves
 * under the finger. Who takes the phone out again on another day finds that day.
 */
export function useAgendaDay() {
  const [today, setToday] = useState(midnight);
  const [anchor, setAnchor] = useState(today);
  useEffect(() => {
    const startDay = () => {
      const now = midnight();
      if (!platform.visible() || localDayKey(now) === localDayKey(today)) return;
      setToday(now);
      setAnchor(now);
    };
    const stops = [platform.on('zuvi-resume', startDay), platform.onVisibility(startDay)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [today]);
  return { today, anchor, setAnchor };
}

function midnight(): Date {
  const now = new Date(platform.now());
  return new Date(now.getFullYear(), now.getMonth(), now.getDate());
}
