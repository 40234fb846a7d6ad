import { AccountUnknown } from '../account/account-seat.ts';
import type { App } from '../app.ts';
import type { AccountServices, OfferedServices } from '../shell/neighbours.ts';

type Asynchronous<Operation> = Operation extends (...given: infer Given) => infer Answer
  ? (...given: Given) => Promise<Awaited<Answer>>
  : never;

/**
 * An operation of the signed-in account, once the account is seated; it stays that account's, whoever signs in later.
 * What the account doesn't offer counts as an unknown account.
 */
export async function accountOperation<
  Service extends keyof AccountServices,
  Name extends keyof AccountServices[Service],
>(app: Pick<App, 'accounts'>, service: Service, name: Name): Promise<AccountServices[Service][Name]> {
  const account: OfferedServices = await app.accounts.ready();
  const operation = account[service]?.[name];
  if (typeof operation !== 'function') throw new AccountUnknown();
  return operation.bind(account[service]);
}

/** Names operations of the signed-in account that handlers pass their argument to. */
export function accountOperations(app: Pick<App, 'accounts'>) {
  return <Service extends keyof AccountServices, Name extends keyof AccountServices[Service]>(
    service: Service,
    name: Name,
  ) => {
    const call = async (...given: unknown[]) => {
      const operation: unknown = await accountOperation(app, service, name);
      return (operation as (...given: unknown[]) => unknown)(...given);
    };
    return call as Asynchronous<AccountServices[Service][Name]>;
  };
}
