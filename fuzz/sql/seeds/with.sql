with recursive q(n) as (values (1) union all select n + 1 from q) select main.t.a, [n] from q, main.t natural join u where exists (select 1) and (a, b) = (1, 2) /* c */
