import { drawChart } from './draw-chart.ts';

/** One answer of each kind that the interface draws in its own way. */
export const MARKDOWN_SAMPLES = {
  table: `Вот таблица с выдуманными числами:

| Отдел | План, тыс. ₽ | Факт, тыс. ₽ | Выполнение |
|:--|--:|--:|--:|
| Продажи | 4 200 | 4 515 | 108 % |
| Сервис | 1 800 | 1 692 | 94 % |
| Обучение | 650 | 702 | 108 % |
| **Всего** | **6 650** | **6 909** | **104 %** |

Отстаёт только сервис: ему не хватило 108 тысяч.`,
  code: `Эта программа складывает суммы из таблицы по отделам:

\`\`\`python
import csv
from collections import Counter

totals = Counter()
with open("продажи.csv", encoding="utf-8") as file:
    for row in csv.DictReader(file):
        totals[row["отдел"]] += float(row["сумма"])

for department, total in totals.most_common():
    print(f"{department}: {total:,.2f} ₽")
\`\`\`

Отделы с большей суммой она печатает первыми.`,
  formula: `Ежемесячный платёж по кредиту с равными платежами:

$$
A = S \\cdot \\frac{r\\,(1 + r)^n}{(1 + r)^n - 1}
$$

Здесь $S$ — сумма кредита, $r$ — ставка за месяц, $n$ — число месяцев. При $S = 600\\,000$, $r = 0{,}01$ и $n = 12$ получается $A \\approx 53\\,309$ рублей.`,
  diagram: `Так договор проходит согласование:

\`\`\`mermaid
flowchart LR
  draft[Черновик] --> lawyer{Юрист согласен?}
  lawyer -->|да| director[Подпись директора]
  lawyer -->|нет| draft
  director --> archive[(Архив)]
\`\`\`

Замечания юриста возвращают договор автору.`,
  picture: `Так росли выдуманные продажи по месяцам:

![Продажи по месяцам](${drawChart([31, 34, 33, 38, 42, 41, 47, 55])})

Последний месяц оказался лучшим.`,
} as const;
