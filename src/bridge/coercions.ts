/** Brings a value of the page into the form that the main process expects; whether it makes sense is judged there. */
export type Coercion<Value> = (value: Value) => Value;

export const unchanged = <Value>(value: Value): Value => value;

export const text = <Text extends string>(value: Text): Text => String(value) as Text;

export const number = (value: number): number => Number(value);

/** Nothing else that counts as true will do. */
export const onlyTrue = (value: boolean): boolean => value === true;

export const orNull =
  <Value>(coerce: Coercion<Value>): Coercion<Value | null> =>
  (value) =>
    value === null ? null : coerce(value);

export const ifGiven =
  <Value>(coerce: Coercion<Value>): Coercion<Value | undefined> =>
  (value) =>
    value === undefined ? undefined : coerce(value);

export const each =
  <Item>(coerce: Coercion<Item>): Coercion<readonly Item[]> =>
  (list) =>
    list.map((item) => coerce(item));

type Fields<Value> = { readonly [Field in keyof Value]-?: Coercion<Value[Field]> };

/** A record of these fields alone, without those that come out undefined. */
export function record<Value extends object>(fields: NoInfer<Fields<Value>>): Coercion<Value> {
  const names = Object.keys(fields) as (keyof Value)[];
  return (value) => {
    const sent: Partial<Value> = {};
    for (const name of names) {
      const field = fields[name](value[name]);
      if (field !== undefined) sent[name] = field;
    }
    return sent as Value;
  };
}
