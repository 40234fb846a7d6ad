import { useQuery } from '@tanstack/react-query';
import { bridge } from '../../bridge.ts';

export const DEVICE_KEY = ['own-device'] as const;

/** The id of this device: null until it is known, empty while the device has none. */
export function useOwnDevice(): string | null {
  const { data } = useQuery({
    queryKey: DEVICE_KEY,
    queryFn: () => bridge().chat.deviceId(),
    staleTime: Number.POSITIVE_INFINITY,
    refetchOnWindowFocus: false,
  });
  return data ?? null;
}
