-- The folder Media shows the names of the files themselves.
update applications.media set attributes = attributes || jsonb_build_object('originalname', file.name)
from applications.files as file
where file.media_id = media.id and not attributes ? 'originalname';
