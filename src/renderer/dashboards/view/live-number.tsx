/*
 * Draws one value of the dashboard by its id. An id that spec.values doesn't hold gives a question
 * mark. Otherwise the attributes are gathered once and spread on either a plain span or the
 * trigger of a popover with the value's origin, and the controls of the context decide which.
 */
import { type ReactNode, useContext } from 'react';
import type { ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { Popover, PopoverContent, PopoverTrigger } from '../../kit/popover.tsx';
import { formatValue } from '../formatting/format-value.ts';
import { GRADE_INFO } from '../origins/grades.tsx';
import { ValueOrigin } from '../origins/value-origin.tsx';
import { ControlsContext } from '../view-services.ts';

interface LiveNumberProps {
  readonly spec: ShownSpec;
  readonly id: string;
  /** What is read in place of the value. */
  readonly children?: ReactNode;
}

/** A figure that tells where it comes from. */
export function LiveNumber({ spec, id, children }: LiveNumberProps) {
  const controls = useContext(ControlsContext);
  const value = spec.values[id];
  if (!value) {
    return (
      <span className="live missing" title="Этой цифры нет в данных дашборда">
        ?
      </span>
    );
  }
  // Children replace only what is read: the id and the mark of the grade still come from the
  // value. Null children fall back to the formatted value, as absent ones do.
  const figure = {
    'data-value': id,
    className: GRADE_INFO[value.grade].marked ? 'live marked' : 'live',
    children: children ?? formatValue(value.value, value.semantic),
  };
  if (!controls) return <span {...figure} />;
  return (
    <Popover>
      <PopoverTrigger title="Откуда цифра" {...figure} />
      <PopoverContent align="start" className="artifact-pop" aria-label="Откуда цифра">
        <ValueOrigin spec={spec} id={id} />
      </PopoverContent>
    </Popover>
  );
}
