import ArrowDownUp from 'lucide-react/icons/arrow-down-up';
import type { SortDirection, ThreadListSort } from '../../../contract/thread-order.ts';
import { Button } from '../../kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../kit/dropdown-menu.tsx';
import type { RowOrder } from '../rows/merge-thread-rows.ts';

const SORTS = {
  last_turn: 'Последняя активность',
  created: 'Дата создания',
  title: 'Название',
} satisfies Readonly<Record<ThreadListSort, string>>;

const DIRECTIONS = { desc: 'По убыванию', asc: 'По возрастанию' } satisfies Readonly<Record<SortDirection, string>>;

interface OrderMenuProps {
  readonly order: RowOrder;
  readonly onChange: (order: RowOrder) => void;
}

export function OrderMenu({ order, onChange }: OrderMenuProps) {
  const { sort, dir } = order;
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button look="outline" aria-label={`Сортировка: ${SORTS[sort]}`} className="px-3 text-small font-normal">
          <ArrowDownUp aria-hidden="true" size={14} className="text-muted-foreground max-[60rem]:hidden" />
          {SORTS[sort]}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent aria-label="Сортировка" align="end">
        <Choices label="Сортировка" names={SORTS} value={sort} onChange={(sort) => onChange({ sort, dir })} />
        <DropdownMenuSeparator />
        <Choices label="Направление" names={DIRECTIONS} value={dir} onChange={(dir) => onChange({ sort, dir })} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface ChoicesProps<Value extends string> {
  readonly label: string;
  readonly names: Readonly<Record<Value, string>>;
  readonly value: Value;
  readonly onChange: (value: Value) => void;
}

function Choices<Value extends string>({ label, names, value, onChange }: ChoicesProps<Value>) {
  return (
    <DropdownMenuRadioGroup aria-label={label} value={value} onValueChange={(chosen) => onChange(chosen as Value)}>
      {Object.entries<string>(names).map(([choice, name]) => (
        <DropdownMenuRadioItem key={choice} value={choice}>
          {name}
        </DropdownMenuRadioItem>
      ))}
    </DropdownMenuRadioGroup>
  );
}
