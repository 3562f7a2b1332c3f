begin immediate; savepoint s; rollback to s; release s; end; attach 'f' as x key 'k'; pragma x.key = -1; detach x; vacuum into 'f'; analyze; explain query plan reindex t // c
