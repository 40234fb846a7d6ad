import { useQuery } from '@tanstack/react-query';
import { bridge } from '../../bridge.ts';

/** The id of this device: null until it is known, empty while the device has none. */
export function useOwnDevice(): string | null {
  const { data } = useQuery({
    queryKey: ['own-device'],
    queryFn: () => bridge().chat.deviceId(),
    staleTime: Number.POSITIVE_INFINITY,
    refetchOnWindowFocus: false,
  });
  return data ?? null;
}
