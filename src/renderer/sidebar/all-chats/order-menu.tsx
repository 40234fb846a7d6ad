/*
 * A button that names the present sort and opens the choices for another; it keeps no order
 * itself, but takes it as a prop and reports the next one.
 */
import ArrowDownUp from 'lucide-react/icons/arrow-down-up';
import { Button } from '../../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '../../kit/dropdown-menu.tsx';
import type { RowOrder } from '../rows/merge-thread-rows.ts';
import { OrderChoices, SORTS } from '../sections/section-menu.tsx';

interface OrderMenuProps {
  readonly order: RowOrder;
  /**
   * Gets a complete order: what `OrderChoices` reports is laid over the present one, so parts that
   * weren't touched keep their values.
   */
  readonly onChange: (order: RowOrder) => void;
}

export function OrderMenu({ order, onChange }: OrderMenuProps) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button look="outline" aria-label={`Сортировка: ${SORTS[order.sort]}`} className="px-3 text-small font-normal">
          <ArrowDownUp aria-hidden="true" size={14} className="text-muted-foreground max-[60rem]:hidden" />
          {SORTS[order.sort]}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent aria-label="Сортировка" align="end">
        <OrderChoices order={order} onChange={(change) => onChange({ ...order, ...change })} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
